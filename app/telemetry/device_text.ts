const longestBytes = 128

/** What a device says of itself may be anything: only a short text without control characters is passed on. */
export function readDeviceText(
  facts: Readonly<Record<string, unknown>> | undefined,
  name: string,
): string | undefined {
  const value = facts?.[name]
  if (typeof value !== 'string' || value.trim() === '') return undefined
  const isShort = new TextEncoder().encode(value).length <= longestBytes
  // biome-ignore lint/suspicious/noControlCharactersInRegex: these are what it looks for
  return isShort && !/[\u0000-\u001f\u007f-\u009f]/.test(value) ? value : undefined
}
