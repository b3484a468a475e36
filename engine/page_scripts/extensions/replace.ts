export function replace(place: object, name: string, value: unknown): void {
  // Where the guard of our frames keeps the place, it can only be filled.
  if (Object.getOwnPropertyDescriptor(place, name)?.configurable === false)
    (place as Record<string, unknown>)[name] = value
  else Object.defineProperty(place, name, { value, configurable: true, enumerable: true, writable: true })
}
