import { buildInfoHeader, buildInfoPackages } from '../../protocol/build_info.ts'

interface LockedPackage {
  readonly version?: string
  readonly dev?: boolean
  readonly devOptional?: boolean
}

/** For whoever is asked for help: what this core is made of. */
export async function describeBuild(appVersion: string, buildNumber: string): Promise<string> {
  const { default: lock } = await import('../../package-lock.json', { with: { type: 'json' } })
  const packages = Object.entries(lock.packages as Record<string, LockedPackage>)
    .filter(([path, { dev, devOptional }]) => path !== '' && !dev && !devOptional)
    .map(([path, { version }]) => `- ${path.split('node_modules/').at(-1)} | ${version}`)
  return [
    buildInfoHeader,
    `core: ${appVersion}${buildNumber === '' ? '' : `+${buildNumber}`}`,
    `sqlite: ${process.versions.sqlite}`,
    buildInfoPackages,
    ...new Set(packages),
  ].join('\n')
}
