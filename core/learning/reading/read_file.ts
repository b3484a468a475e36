import { stat } from 'node:fs/promises'
import { extname } from 'node:path'
import { Worker } from 'node:worker_threads'
import { type LearningMaterialFormat, learningSourceEndings } from '../../../protocol/learning/materials.ts'
import { type FileProblem, FileProblemError, type ReadMaterial } from './read_material.ts'

const patienceMs = 120_000
const largestBytes = 512 * 1024 * 1024

export function formatOf(name: string): LearningMaterialFormat {
  const format = learningSourceEndings[extname(name).slice(1).toLowerCase()]
  if (!format) throw new FileProblemError('unsupportedSourceFile')
  return format
}

export async function checkSize(path: string): Promise<number> {
  const file = await stat(path).catch(() => undefined)
  if (!file?.isFile()) throw new FileProblemError('unreadableSourceFile')
  if (file.size > largestBytes) throw new FileProblemError('oversizedSourceFile')
  return file.size
}

/** On a thread of its own. Whatever is wrong with the file is a `FileProblemError`. */
export async function readFile(
  path: string,
  format: LearningMaterialFormat,
  limitMs = patienceMs,
): Promise<ReadMaterial> {
  const thread = new Worker(new URL('./reading_thread.ts', import.meta.url), {
    workerData: { path, format },
    stdout: true,
    stderr: true,
  })
  const { promise, resolve, reject } = Promise.withResolvers<ReadMaterial>()
  const tooLate = setTimeout(() => reject(new FileProblemError('unreadableSourceFile')), limitMs)
  thread.on('message', ({ material, problem }: { material?: ReadMaterial; problem?: FileProblem }) => {
    if (material) resolve(material)
    else reject(new FileProblemError(problem ?? 'unreadableSourceFile'))
  })
  // It may have eaten all memory that it gets.
  thread.on('error', () => reject(new FileProblemError('unreadableSourceFile')))
  thread.on('exit', () => reject(new FileProblemError('unreadableSourceFile')))
  try {
    return await promise
  } finally {
    clearTimeout(tooLate)
    await thread.terminate()
  }
}
