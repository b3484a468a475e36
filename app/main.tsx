import { createRoot } from 'react-dom/client'
import { createNativeRuntime, initializeRuntime } from '../protocol/runtime.ts'
import { callCore } from './core_bridge/runtime/core_link.ts'
import { startRecord } from './shell/start_record.ts'

const runtime = await callCore(createNativeRuntime)
await callCore(initializeRuntime, {
  runtime,
  dbPath: `${startRecord.supportFolder}/vexlan.sqlite`,
  userUuid: '00000000-0000-0000-0000-000000000001',
})
createRoot(document.getElementById('root') as HTMLElement).render(
  <main data-startup="ready">{JSON.stringify(startRecord)}</main>,
)
