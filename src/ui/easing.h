// How things come to rest.
#pragma once

// Quick at first, then ever slower: 0 to 1 for 0 to 1.
double ease_decelerate(double time);
