import {
  type AcquisitionSource,
  acquisitionSources,
  openInstallationIdentity,
  runAcquisitionAction,
} from '../../../../protocol/acquisition.ts'
import { callCore } from '../../../core_bridge/runtime/core_link.ts'
import { startRecord } from '../../../platform/start_record.ts'
import { logError } from '../../../telemetry/app_logger.ts'

/** Stored while the person goes on: a failure costs them nothing. */
export async function selectAcquisitionSource(source: AcquisitionSource): Promise<void> {
  try {
    const store = await callCore(openInstallationIdentity, { directory: startRecord.supportFolder })
    await callCore(runAcquisitionAction, {
      store,
      storedFile: undefined,
      action: 'select',
      source: acquisitionSources[source],
    })
  } catch (error) {
    logError('acquisition_source_not_stored', error, 'Onboarding')
  }
}
