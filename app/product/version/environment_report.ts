import { describeDevice } from '../../platform/device.ts'
import { startRecord } from '../../platform/start_record.ts'
import { effectiveUserAgentMode, userAgentForMode } from '../../webview/user_agent/user_agent.ts'

const packageName = 'net.vexlan.browser'

/** What the browser is and runs on, in the order in which it is read. What can't be found out says why. */
export async function loadEnvironmentReport(): Promise<ReadonlyMap<string, string>> {
  const { appVersion, buildNumber } = startRecord
  const build = buildNumber.trim() === '' ? '' : ` (${buildNumber.trim()})`
  const found = await describeDevice().then(
    ({ os, device, chromiumVersion, revision, javaScriptVersion, runtimeVersion }) => ({
      engine: `Chromium ${chromiumVersion.split('.')[0]}`,
      chromiumVersion,
      revision,
      javaScriptVersion,
      architecture: device.arch,
      os: linesOf(os),
      device: linesOf(device),
      runtimeVersion: `Node.js ${runtimeVersion}`,
    }),
    (error) => ({ engine: String(error) }),
  )
  const report = {
    application: `Vexlan ${appVersion.trim()}${build}`,
    package: packageName,
    mode: 'release',
    ...found,
    nativeUserAgent: navigator.userAgent,
    userAgent: userAgentForMode(effectiveUserAgentMode()) || '—',
  }
  return new Map(Object.entries(report).filter((entry): entry is [string, string] => !!entry[1]))
}

function linesOf(facts: Readonly<Record<string, string>>): string {
  return Object.entries(facts)
    .map(([name, value]) => `${name}: ${value}`)
    .join('\n')
}
