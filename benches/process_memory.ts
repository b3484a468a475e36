import { memoryWithChildren } from '../host/telemetry/process_memory.ts'

/** Of a process with all that it has started, once it has come to rest. */
export async function memoryOf(processId: number): Promise<number> {
  // What only the start needed goes.
  await new Promise((resolve) => setTimeout(resolve, 5000))
  return memoryWithChildren(processId)
}
