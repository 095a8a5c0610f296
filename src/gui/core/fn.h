// Handlers: any callable, which may leave out the arguments that it does not need.
#pragma once

#include <bit>
#include <functional>
#include <tuple>
#include <type_traits>
#include <utility>

namespace gui {

namespace detail {

// The arguments whose bits are set in `chosen`, in their order.
template <unsigned chosen, std::size_t count, std::size_t at = 0, std::size_t... found>
consteval auto chosen_arguments(std::index_sequence<found...> = {}) {
    if constexpr (at == count)
        return std::index_sequence<found...>{};
    else if constexpr (chosen >> at & 1)
        return chosen_arguments<chosen, count, at + 1>(std::index_sequence<found..., at>{});
    else
        return chosen_arguments<chosen, count, at + 1>(std::index_sequence<found...>{});
}

template <class F, class Arguments, std::size_t... at>
consteval bool takes(std::index_sequence<at...>) {
    return std::is_invocable_v<F, std::tuple_element_t<at, Arguments>...>;
}

constexpr unsigned none_fits = ~0u;

// As many arguments as the callable takes; among equally many, the first ones.
template <class F, class... Args>
consteval unsigned fitting_arguments() {
    unsigned best = none_fits;
    [&]<unsigned... chosen>(std::integer_sequence<unsigned, chosen...>) {
        ((takes<F, std::tuple<Args...>>(chosen_arguments<chosen, sizeof...(Args)>()) &&
                  (best == none_fits || std::popcount(chosen) > std::popcount(best))
              ? void(best = chosen)
              : void()),
         ...);
    }
    (std::make_integer_sequence<unsigned, 1u << sizeof...(Args)>{});
    return best;
}

}  // namespace detail

template <class F, class... Args>
concept Handler = detail::fitting_arguments<F&, Args...>()
!= detail::none_fits;

template <class F, class... Args>
requires Handler<F, Args...>
decltype(auto) call(F& f, Args&&... args) {
    return [&]<std::size_t... at>(std::index_sequence<at...>, [[maybe_unused]] auto all)->decltype(auto) {
        return std::invoke(f, std::get<at>(std::move(all))...);
    }
    (detail::chosen_arguments<detail::fitting_arguments<F&, Args...>(), sizeof...(Args)>(),
     std::forward_as_tuple(std::forward<Args>(args)...));
}

// A handler that can be kept and copied. Empty where nobody wants to know.
template <class Signature>
class Fn;
template <class R, class... Args>
class Fn<R(Args...)> {
public:
    Fn() = default;
    Fn(std::nullptr_t) {}
    template <class F>
    requires(!std::is_same_v<F, Fn> && Handler<F, Args...>) Fn(F f) {
        if constexpr (requires { f == nullptr; })
            if (f == nullptr) return;
        f_ = [f = std::move(f)](Args... args) mutable -> R { return call(f, std::forward<Args>(args)...); };
    }

    explicit operator bool() const { return bool(f_); }
    bool operator==(std::nullptr_t) const { return !f_; }
    R operator()(Args... args) const { return f_(std::forward<Args>(args)...); }

private:
    std::function<R(Args...)> f_;
};

}  // namespace gui
