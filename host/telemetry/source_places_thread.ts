import { readFileSync, statSync } from 'node:fs'
import { SourceMap } from 'node:module'
import { join } from 'node:path'
import { parentPort, workerData } from 'node:worker_threads'
import type { FaultEvent, Frame } from './fault_event.ts'

interface BuiltFile {
  readonly builtAtMs: number
  readonly map: SourceMap
}

const folder: string = workerData
const files = new Map<string, BuiltFile | undefined>()

function read(file: string): BuiltFile | undefined {
  const path = join(folder, `${file}.map`)
  const builtAtMs = statSync(path, { throwIfNoEntry: false })?.mtimeMs
  return builtAtMs === undefined
    ? undefined
    : { builtAtMs, map: new SourceMap(JSON.parse(readFileSync(path, 'utf8'))) }
}

function inSource(frame: Frame, happenedAtMs: number): Frame {
  const { filename, lineno, colno = 1 } = frame
  if (!/^[\w/-]+\.js$/.test(filename)) return frame
  if (!files.has(filename)) files.set(filename, read(filename))
  const file = files.get(filename)
  // A program that has been built anew since has other lines.
  if (!file || file.builtAtMs > happenedAtMs) return frame
  const origin = file.map.findOrigin(lineno, colno)
  if (!('fileName' in origin)) return frame
  const source = origin.fileName.replace(/^(?:\.\.\/)+/, '')
  return {
    ...frame,
    filename: source,
    lineno: origin.lineNumber,
    colno: origin.columnNumber,
    in_app: !source.startsWith('node_modules/'),
  }
}

parentPort?.on('message', (event: FaultEvent) => {
  const happenedAtMs = Date.parse(event.timestamp)
  const values = event.exception.values.map(({ stacktrace, ...value }) => ({
    ...value,
    ...(stacktrace && {
      stacktrace: { frames: stacktrace.frames.map((frame) => inSource(frame, happenedAtMs)) },
    }),
  }))
  parentPort?.postMessage({ ...event, exception: { values } } satisfies FaultEvent)
})
