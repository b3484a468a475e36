import { parentPort, workerData } from 'node:worker_threads'
import { scanLocalStorage } from './local_storage.ts'

parentPort?.postMessage(scanLocalStorage(workerData))
