import { unzlibSync } from 'fflate'

/**
 * A picture as the engine takes them of pages: eight bits for each colour. It has a way of its own to read one, but gives
 * it as a promise, and a page that prints itself stands still in the middle of a script.
 */
export function readPng(file: Uint8Array): ImageData {
  const view = new DataView(file.buffer, file.byteOffset, file.byteLength)
  const [width, height] = [view.getUint32(16), view.getUint32(20)]
  const colours = view.getUint8(25) === 6 ? 4 : 3
  const lines = unzlibSync(packedPart(file, view))
  const length = width * colours
  const picture = new ImageData(width, height)
  const pixels = picture.data.fill(255)
  let above = new Uint8Array(length)
  for (let y = 0, to = 0; y < height; y++) {
    const start = y * (length + 1)
    const line = lines.subarray(start + 1, start + 1 + length)
    restore(line, above, { filter: lines[start] as number, colours })
    for (let from = 0; from < length; from += colours, to += 4)
      for (let colour = 0; colour < colours; colour++) pixels[to + colour] = line[from + colour] as number
    above = line
  }
  return picture
}

function packedPart(file: Uint8Array, view: DataView): Uint8Array {
  const pieces: Uint8Array[] = []
  for (let at = 8; at < file.length; at += view.getUint32(at) + 12)
    if (view.getUint32(at + 4) === 0x49444154) pieces.push(file.subarray(at + 8, at + 8 + view.getUint32(at)))
  const whole = new Uint8Array(pieces.reduce((sum, piece) => sum + piece.length, 0))
  let end = 0
  for (const piece of pieces) {
    whole.set(piece, end)
    end += piece.length
  }
  return whole
}

interface LineKind {
  readonly filter: number
  readonly colours: number
}

/** A line says only in what it differs from what is beside and above it. */
function restore(line: Uint8Array, above: Uint8Array, { filter, colours }: LineKind): void {
  if (filter === 0) return
  for (let at = 0; at < line.length; at++) {
    const left = at < colours ? 0 : (line[at - colours] as number)
    const up = above[at] as number
    let expected = up
    if (filter === 1) expected = left
    else if (filter === 3) expected = (left + up) >> 1
    else if (filter === 4) expected = nearest(left, up, at < colours ? 0 : (above[at - colours] as number))
    line[at] = (line[at] as number) + expected
  }
}

function nearest(left: number, up: number, corner: number): number {
  const sum = left + up - corner
  const [toLeft, toUp, toCorner] = [Math.abs(sum - left), Math.abs(sum - up), Math.abs(sum - corner)]
  if (toLeft <= toUp && toLeft <= toCorner) return left
  return toUp <= toCorner ? up : corner
}
