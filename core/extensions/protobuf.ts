/** The fields of a message that are bytes, by their numbers. Others are passed over. */
export type Fields = ReadonlyMap<number, readonly Buffer[]>

const fixedLengths: Readonly<Record<number, number>> = { 0: 0, 1: 8, 5: 4 }

/** As much of the format as packages use. */
export function readFields(message: Buffer): Fields {
  const fields = new Map<number, Buffer[]>()
  let place = 0
  const readNumber = () => {
    let value = 0
    for (let shift = 0; shift < 49; shift += 7) {
      const byte = message[place++]
      if (byte === undefined) throw new RangeError('the message ends too soon')
      value += (byte & 0x7f) * 2 ** shift
      if (byte < 0x80) return value
    }
    throw new RangeError('the number is too long')
  }
  while (place < message.length) {
    const tag = readNumber()
    const kind = tag % 8
    const length = kind === 2 ? readNumber() : fixedLengths[kind]
    if (length === undefined || place + length > message.length) throw new RangeError('the message is broken')
    const number = Math.floor(tag / 8)
    if (kind === 0) readNumber()
    if (kind === 2)
      fields.set(number, [...(fields.get(number) ?? []), message.subarray(place, place + length)])
    place += length
  }
  return fields
}
