import { hostsOf, isNewer, type ScriptHeader } from './header.ts'
import { checkScript, digestOf, identityOf, requiredFiles } from './read_script.ts'
import { fetchFile, fetchRequired, isTamperProof, textOf } from './remote_files.ts'
import { isEdited, type KnownScript, type RequiredFiles, type ScriptStore } from './script_store.ts'
import type { SignIns } from './sign_ins.ts'

type Outcome = 'skipped' | 'upToDate' | 'updated' | 'waiting'

/** New versions of the scripts that came from a link, and files that are still missing. */
export async function updateScripts(store: ScriptStore, signIns: SignIns) {
  const failures: { id: string; message: string }[] = []
  const outcomes = await Promise.all(
    store.all().map((script) =>
      updateScript(store, script, signIns).catch((error: Error) => {
        failures.push({ id: script.id, message: error.message })
        return 'failed' as const
      }),
    ),
  )
  const count = (wanted: Outcome) => outcomes.filter((outcome) => outcome === wanted).length
  const skipped = count('skipped')
  const checked = outcomes.length - skipped
  return { checked, updated: count('updated'), waiting: count('waiting'), skipped, failures }
}

async function updateScript(store: ScriptStore, script: KnownScript, signIns: SignIns): Promise<Outcome> {
  const completed = script.missingFiles.length > 0 && (await completeFiles(store, script, signIns))
  // Nobody has seen the new version, so nobody on the way may have written it.
  if (!script.link || !isTamperProof(script.link))
    return completed ? 'updated' : script.missingFiles.length > 0 ? 'upToDate' : 'skipped'
  const source = textOf(await fetchFile(script.link, { isUnseen: true, signIns }))
  const { header, sites } = checkScript(source, script.link)
  if (identityOf(header) !== script.identity) throw new Error(`another script: ${header.name}`)
  const known = script.read?.header
  const isNews = [known?.version, script.declined ?? undefined].every(
    (version) => version === undefined || isNewer(header.version, version),
  )
  if (!isNews) return completed ? 'updated' : 'upToDate'
  const { files, problem } = await fetchFiles(requiredFiles(header), signIns)
  // The old version runs on rather than one without its files.
  if (problem) throw problem
  // The person may have changed or removed it meanwhile.
  const current = store.all().find(({ id }) => id === script.id)
  if (!current) return 'skipped'
  if (!known || isEdited(current) || current.source !== script.source || wantsMore(header, known)) {
    store.setDraft(script.id, source)
    return 'waiting'
  }
  const { id, link } = current
  store.save({ header, sites }, source, { id, link: link ?? undefined, fetched: digestOf(source), files })
  return 'updated'
}

/** What can't be had now, the next update tries again. */
export async function completeScripts(store: ScriptStore, signIns: SignIns): Promise<boolean> {
  const lacking = store.all().filter(({ missingFiles }) => missingFiles.length > 0)
  const completed = await Promise.all(
    lacking.map((script) => completeFiles(store, script, signIns).catch(() => false)),
  )
  return completed.includes(true)
}

async function completeFiles(
  store: ScriptStore,
  { id, missingFiles }: KnownScript,
  signIns: SignIns,
): Promise<boolean> {
  const { files, problem } = await fetchFiles(missingFiles, signIns)
  store.addFiles(id, files)
  if (problem) throw problem
  return true
}

/** What could be had, and why the rest couldn't. */
export async function fetchFiles(
  urls: readonly string[],
  signIns: SignIns,
): Promise<{ readonly files: RequiredFiles; readonly problem: Error | undefined }> {
  let problem: Error | undefined
  const fetched = await Promise.all(
    urls.map(async (url) => {
      try {
        return [[url, await fetchRequired(url, signIns)]] as const
      } catch (error) {
        problem ??= new Error(`${url}: ${(error as Error).message}`)
        return []
      }
    }),
  )
  return { files: new Map(fetched.flat()), problem }
}

function wantsMore(next: ScriptHeader, known: ScriptHeader): boolean {
  return Object.values(newWishesOf(next, known)).some((wishes) => wishes.length > 0)
}

/** With "none" among them the others don't count. */
function grantsOf({ grants }: ScriptHeader): readonly string[] {
  return grants.includes('none') ? [] : grants
}

/** What the new version would reach without the person having agreed to it. */
export function newWishesOf(next: ScriptHeader, known: ScriptHeader) {
  const added = (list: readonly string[], before: readonly string[]) => [
    ...new Set(list.filter((each) => !before.includes(each))),
  ]
  const excluded = ({ excludeMatches, excludes }: ScriptHeader) => [...excludeMatches, ...excludes]
  return {
    newSites: [
      ...added([...next.matches, ...next.includes], [...known.matches, ...known.includes]),
      ...added(excluded(known), excluded(next)),
    ],
    newHosts: added(hostsOf(next), hostsOf(known)),
    newGrants: added(grantsOf(next), grantsOf(known)),
  }
}
