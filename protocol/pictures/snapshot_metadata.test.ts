import assert from 'node:assert/strict'
import { test } from 'node:test'
import { deflateSync } from 'node:zlib'
import { dataOf, makePngChunk, parsePngChunks } from './png_chunks.ts'
import { embedSnapshotMetadata, readSnapshotMetadata, type TabSnapshotMetadata } from './snapshot_metadata.ts'

const join = (...parts: readonly Uint8Array[]) => new Uint8Array(Buffer.concat(parts))
const signature = Uint8Array.of(137, 80, 78, 71, 13, 10, 26, 10)
const end = makePngChunk('IEND', new Uint8Array())

function head(width: number, height: number): Uint8Array {
  const data = Buffer.alloc(13)
  data.writeUInt32BE(width, 0)
  data.writeUInt32BE(height, 4)
  data.set([8, 2], 8)
  return makePngChunk('IHDR', data)
}

function png(width: number, height: number, ...more: readonly Uint8Array[]): Uint8Array {
  const pixels = makePngChunk('IDAT', deflateSync(Buffer.alloc((width * 3 + 1) * height)))
  return join(signature, head(width, height), pixels, ...more, end)
}

type Geometry = TabSnapshotMetadata['geometry']

function metadata({
  geometry,
  source,
  ...rest
}: Partial<Omit<TabSnapshotMetadata, 'geometry' | 'source'>> & {
  geometry?: Partial<Geometry>
  source?: Partial<TabSnapshotMetadata['source']>
} = {}): TabSnapshotMetadata {
  const whole = { left: 0, top: 0, width: 43, height: 90 }
  return {
    frame: 'a frame',
    group: 0,
    source: {
      sourceId: 1,
      sourceKey: 'tab',
      sourceRevision: 0,
      sourceState: 0,
      appearance: undefined,
      ...source,
    },
    geometry: {
      epoch: 1,
      width: 43,
      height: 90,
      image: whole,
      viewport: whole,
      devicePixelRatio: 1,
      ...geometry,
    },
    ...rest,
  }
}

const recordOf = (file: Uint8Array) => {
  const chunk = parsePngChunks(file)?.chunks.find(({ type }) => type === 'vxQT')
  assert.ok(chunk)
  return new TextDecoder().decode(dataOf(file, chunk))
}
/** A picture that says this about itself, whatever that is. */
const saying = (record: string) => png(43, 90, makePngChunk('vxQT', new TextEncoder().encode(record)))

test('a picture carries what it says about itself right before its end, once', () => {
  const written = metadata({ source: { appearance: [0xffffffff, 0, 1] } })
  const file = embedSnapshotMetadata(written, embedSnapshotMetadata(metadata(), png(43, 90)))
  assert.deepEqual(readSnapshotMetadata(file), written)
  assert.deepEqual(
    parsePngChunks(file)?.chunks.map(({ type }) => type),
    ['IHDR', 'IDAT', 'vxQT', 'IEND'],
  )
  assert.equal(
    recordOf(file),
    '{"v":1,"frame":"a frame","group":0,"source":[1,"tab",0,0],"geometry":{"epoch":1,"size":[43.0,90.0],"image":[0.0,0.0,43.0,90.0],"viewport":[0.0,0.0,43.0,90.0],"dpr":1.0},"appearance":[4294967295,0,1]}',
  )
})

test('only what fits the picture is written, and only that is read', () => {
  const cases: [isRight: boolean, metadata: TabSnapshotMetadata, width?: number, height?: number][] = [
    [true, metadata({ geometry: { devicePixelRatio: 2.5 } }), 108, 225],
    // One pixel more or less is a matter of rounding, and so is a hair at the edge.
    [true, metadata(), 44, 89],
    [true, metadata({ geometry: { viewport: { left: 0.0004, top: 0, width: 43, height: 90 } } })],
    [false, metadata(), 45],
    [false, metadata({ geometry: { viewport: { left: 0.1, top: 0, width: 43, height: 90 } } })],
    [false, metadata({ geometry: { viewport: { left: 0, top: 0, width: 0, height: 90 } } })],
    [false, metadata({ geometry: { epoch: 0 } })],
    [true, metadata({ frame: 'x'.repeat(128) })],
    [false, metadata({ frame: 'x'.repeat(129) })],
    [true, metadata({ source: { sourceKey: 'x'.repeat(4096) } })],
    [false, metadata({ source: { sourceKey: 'x'.repeat(4097) } })],
    [false, metadata({ source: { sourceId: 0 } })],
    [false, metadata({ group: -1 })],
  ]
  for (const [isRight, wanted, width = 43, height = 90] of cases) {
    const write = () => embedSnapshotMetadata(wanted, png(width, height))
    if (isRight) assert.deepEqual(readSnapshotMetadata(write()), wanted)
    else assert.throws(write, /extent differs from its receipt/)
  }
  // Longer than a record may be.
  const source = { sourceKey: '\u{4e2d}'.repeat(4096) }
  assert.ok(readSnapshotMetadata(embedSnapshotMetadata(metadata({ source }), png(43, 90))))
  const escaped = { sourceKey: '\u0001'.repeat(4096) }
  assert.throws(
    () => embedSnapshotMetadata(metadata({ source: escaped }), png(43, 90)),
    /exceeds its size limit/,
  )
})

test('a picture with a damaged or foreign record is one without any', () => {
  const good = recordOf(embedSnapshotMetadata(metadata({ source: { appearance: [1, 2, 3] } }), png(43, 90)))
  assert.ok(readSnapshotMetadata(saying(good)))
  assert.ok(readSnapshotMetadata(saying(good.replace('[1,2,3]', 'null'))))
  const foreign = [
    good.replace('"v":1', '"v":2'),
    good.replace('"tab"', '7'),
    good.replace('[1,2,3]', '[1,2,4294967296]'),
    good.replace('[1,2,3]', '[1,2]'),
    good.replace('"viewport":[0.0,', '"viewport":['),
    good.replace('"group":0,', ''),
    '[]',
    'null',
    '{',
  ]
  for (const record of foreign) assert.equal(readSnapshotMetadata(saying(record)), undefined, record)

  const file = saying(good)
  const chunk = file.subarray(parsePngChunks(file)?.chunks[2]?.start, parsePngChunks(file)?.chunks[2]?.end)
  assert.equal(readSnapshotMetadata(png(43, 90, chunk, chunk)), undefined, 'two records')
  const damaged = chunk.slice()
  damaged[10] = 0
  assert.equal(readSnapshotMetadata(png(43, 90, damaged)), undefined, 'a wrong checksum')
})

test('what is no whole PNG has no chunks', () => {
  const file = png(2, 2)
  assert.deepEqual([parsePngChunks(file)?.width, parsePngChunks(file)?.height], [2, 2])
  const broken = [
    new Uint8Array(),
    file.subarray(0, -1),
    join(file, Uint8Array.of(0)),
    join(signature, end, file.subarray(8)),
    png(0, 2),
    join(signature, head(2, 2), new Uint8Array(60).fill(255)),
  ]
  for (const bytes of broken) assert.equal(parsePngChunks(bytes), undefined)
})
