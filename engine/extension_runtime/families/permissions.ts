import type { RunningExtension } from '../../../protocol/extension_runs.ts'
import { coversPattern, wholeSite } from '../../../protocol/match_patterns.ts'
import type { HostFamily } from '../family.ts'

interface Access {
  readonly permissions: readonly string[]
  readonly origins: readonly string[]
}

const isCovered = (granted: readonly string[], wanted: string) =>
  granted.some((pattern) => coversPattern(pattern, wanted))

function readAccess(given: Partial<Access> | null): Access {
  const texts = (list: unknown) =>
    Array.isArray(list) ? [...new Set(list.filter((each) => typeof each === 'string'))] : []
  return { permissions: texts(given?.permissions), origins: texts(given?.origins).map(wholeSite) }
}

/** Of what is wanted, what the extension has not. */
function missingIn(has: Access, wanted: Access): Access {
  return {
    permissions: wanted.permissions.filter((name) => !has.permissions.includes(name)),
    origins: wanted.origins.filter((pattern) => !isCovered(has.origins, pattern)),
  }
}

const isNothing = ({ permissions, origins }: Access) => permissions.length + origins.length === 0

function declaredIn({ manifest }: RunningExtension, ...keys: readonly string[]): readonly string[] {
  return keys.flatMap((key) =>
    Array.isArray(manifest[key]) ? (manifest[key] as string[]).map(wholeSite) : [],
  )
}

/** What extensions ask for while they run. The person decides, and we keep it. */
export const permissions: HostFamily = (runtime) => ({
  getAll: ({ extension: { permissions, origins } }) => ({ permissions, origins }),

  contains: ({ extension }, wanted: Partial<Access> | null) =>
    isNothing(missingIn(extension, readAccess(wanted))),

  async request(caller, given: Partial<Access> | null) {
    const { extension } = caller
    const missing = missingIn(extension, readAccess(given))
    if (isNothing(missing)) return true
    const undeclared = missingIn(
      {
        permissions: declaredIn(extension, 'optional_permissions'),
        origins: declaredIn(extension, 'optional_host_permissions', 'optional_permissions'),
      },
      missing,
    )
    if (!isNothing(undeclared))
      throw new Error('Only permissions specified in the manifest may be requested.')
    const isGranted = await runtime.askWindow(caller, 'host.grantAccess', [missing])
    if (isGranted) runtime.tell('permissions.onAdded', [missing], [extension.id])
    return isGranted
  },

  async remove(caller, given: Partial<Access> | null) {
    const { extension } = caller
    const wanted = readAccess(given)
    const required = {
      permissions: declaredIn(extension, 'permissions'),
      origins: declaredIn(extension, 'host_permissions'),
    }
    const dropped = {
      permissions: wanted.permissions.filter((name) => extension.permissions.includes(name)),
      origins: extension.origins.filter((pattern) => isCovered(wanted.origins, pattern)),
    }
    if (
      dropped.permissions.some((name) => required.permissions.includes(name)) ||
      dropped.origins.some((pattern) => required.origins.includes(pattern))
    )
      throw new Error('You cannot remove required permissions.')
    if (isNothing(dropped)) return false
    await runtime.askWindow(caller, 'host.dropAccess', [dropped])
    runtime.tell('permissions.onRemoved', [dropped], [extension.id])
    return true
  },
})
