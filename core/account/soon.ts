import { NetworkError } from '../runtime/faults.ts'

/** For answers that a person shouldn't wait for when the network swallows everything. */
export const patienceMs = 2000

export async function soon<T>(answer: Promise<T>): Promise<T> {
  let timer: NodeJS.Timeout | undefined
  const patience = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new NetworkError('no answer in time')), patienceMs)
  })
  try {
    return await Promise.race([answer, patience])
  } finally {
    clearTimeout(timer)
  }
}
