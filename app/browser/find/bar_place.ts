/** The bar floats over the end of the page, so far above what lies there. */
export const barDistance = 12
const barHeight = 52

/** Nothing is read there while the bar is open. */
export const coveredByBar = barHeight + 2 * barDistance
