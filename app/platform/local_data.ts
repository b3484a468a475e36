const clearings: (() => Promise<unknown>)[] = []

/** For what a feature keeps outside the core's database, and the person wants gone with "Clear Data". */
export function onClearLocalData(clear: () => Promise<unknown>): void {
  clearings.push(clear)
}

/** Begins all of them at once, so that none is left out when another fails. */
export async function clearFeatureData(): Promise<void> {
  await Promise.all(clearings.map((clear) => clear()))
}
