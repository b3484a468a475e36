export interface ImageFile {
  readonly mediaType: 'image/png' | 'image/jpeg' | 'image/webp' | 'image/gif'
  /** As it is shown, or 0 where the file doesn't say. */
  readonly width: number
  readonly height: number
}

/** What a file is by its bytes, whatever its name says. None for what models don't take. */
export function readImageFile(file: Uint8Array): ImageFile | undefined {
  const view = new DataView(file.buffer, file.byteOffset, file.byteLength)
  const says = (at: number, word: string) =>
    file.length >= at + word.length &&
    [...word].every((sign, index) => file[at + index] === sign.charCodeAt(0))
  try {
    if (says(0, '\x89PNG\r\n\x1a\n'))
      return { mediaType: 'image/png', width: view.getUint32(16), height: view.getUint32(20) }
    if (says(0, 'GIF87a') || says(0, 'GIF89a'))
      return { mediaType: 'image/gif', width: view.getUint16(6, true), height: view.getUint16(8, true) }
    if (says(0, 'RIFF') && says(8, 'WEBP')) return { mediaType: 'image/webp', ...sizeOfWebp(view) }
    if (says(0, '\xff\xd8\xff')) return { mediaType: 'image/jpeg', ...sizeOfJpeg(view) }
  } catch (error) {
    if (!(error instanceof RangeError)) throw error
  }
  return undefined
}

type Size = Pick<ImageFile, 'width' | 'height'>

function sizeOfWebp(view: DataView): Size {
  const kind = view.getUint8(15)
  if (kind === 0x20)
    return { width: view.getUint16(26, true) & 0x3fff, height: view.getUint16(28, true) & 0x3fff }
  if (kind === 0x4c) {
    const bits = view.getUint32(21, true)
    return { width: (bits & 0x3fff) + 1, height: ((bits >>> 14) & 0x3fff) + 1 }
  }
  const uint24 = (at: number) => view.getUint16(at, true) | (view.getUint8(at + 2) << 16)
  return { width: uint24(24) + 1, height: uint24(27) + 1 }
}

/** Cameras store what they see, and say how it was held. */
function sizeOfJpeg(view: DataView): Size {
  let isTurned = false
  for (let at = 2; ; ) {
    const marker = view.getUint8(at + 1)
    const isFrame = marker >= 0xc0 && marker <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(marker)
    if (isFrame) {
      const size = { width: view.getUint16(at + 7), height: view.getUint16(at + 5) }
      return isTurned ? { width: size.height, height: size.width } : size
    }
    if (marker === 0xda) return { width: 0, height: 0 }
    if (marker === 0xe1) isTurned ||= orientationOf(view, at + 4) >= 5
    at += 2 + view.getUint16(at + 2)
  }
}

const orientationTag = 0x0112

function orientationOf(view: DataView, at: number): number {
  if (view.getUint32(at) !== 0x45786966) return 1
  const start = at + 6
  const isLittle = view.getUint16(start) === 0x4949
  const directory = start + view.getUint32(start + 4, isLittle)
  const count = view.getUint16(directory, isLittle)
  for (let entry = directory + 2; entry < directory + 2 + 12 * count; entry += 12)
    if (view.getUint16(entry, isLittle) === orientationTag) return view.getUint16(entry + 8, isLittle)
  return 1
}
