import { DatabaseSync } from 'node:sqlite'
import { parentPort, workerData } from 'node:worker_threads'
import { isDamage } from './damage.ts'

/** Compares every row with every index, which takes seconds in a large database. */
function isWhole(path: string): boolean {
  const db = new DatabaseSync(path, { readOnly: true })
  try {
    const [first] = db.prepare('PRAGMA integrity_check(1)').all()
    return first?.integrity_check === 'ok'
  } catch (error) {
    return !isDamage(error)
  } finally {
    db.close()
  }
}

parentPort?.postMessage(isWhole(workerData as string))
