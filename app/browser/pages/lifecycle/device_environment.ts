import { startRecord } from '../../../platform/start_record.ts'

interface UserAgentData {
  readonly platform: string
  getHighEntropyValues(names: readonly string[]): Promise<{ platformVersion?: string; model?: string }>
}

type DeviceEnvironment = Awaited<ReturnType<typeof read>>

let environment: Promise<DeviceEnvironment> | undefined

/** The device, its system and this browser, for records that somebody else reads. */
export function readDeviceEnvironment(): Promise<DeviceEnvironment> {
  environment ??= read()
  return environment
}

async function read() {
  const { appVersion, buildNumber } = startRecord
  const { userAgentData } = navigator as { userAgentData?: UserAgentData }
  const details = await userAgentData?.getHighEntropyValues(['platformVersion', 'model'])
  return {
    platform: userAgentData?.platform ?? 'unavailable',
    osVersion: details?.platformVersion || 'unavailable',
    appVersion,
    buildNumber,
    model: details?.model || 'unavailable',
  }
}
