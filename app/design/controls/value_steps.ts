/** Values that are read from a page or a file may miss a step by a hair. */
const tolerance = 0.001

/** The next steps below and above the value; none at the ends. Steps rise. */
export function neighbouringSteps(
  value: number,
  steps: readonly number[],
): { below: number | undefined; above: number | undefined } {
  return {
    below: steps.findLast((step) => step < value - tolerance),
    above: steps.find((step) => step > value + tolerance),
  }
}

export function isReached(step: number, value: number): boolean {
  return step <= value + tolerance
}
