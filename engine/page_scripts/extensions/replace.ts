export function replace(place: object, name: string, value: unknown): void {
  // Where the guard of our frames keeps the place, it can only be filled.
  if (Object.getOwnPropertyDescriptor(place, name)?.configurable === false)
    (place as Record<string, unknown>)[name] = value
  else Object.defineProperty(place, name, { value, configurable: true, enumerable: true, writable: true })
}

/**
 * Whenever an extension is loaded, Chromium gives the running ones its own families again. It leaves those that it can't
 * take away.
 */
export function replaceForGood(place: object, name: string, value: unknown): void {
  replace(place, name, value)
  Object.defineProperty(place, name, { configurable: false })
}
