import { createHash, X509Certificate } from 'node:crypto'
import {
  cpSync,
  existsSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { ElementHandle, Page } from 'puppeteer-core'
// The browser loads a part of it, which writes no pictures into files.
import 'puppeteer-core'
import { firstFrame } from '../engine/views/pictures.ts'
import { type Browser, openBrowser } from '../host/browser.ts'
import { findChromium } from '../host/find_chromium.ts'
import type { Options } from '../host/options.ts'
import { inTime } from '../host/time_limit.ts'
import { patienceMs } from './eventually.ts'
import type { TestEnd } from './test_end.ts'
import { identities } from './untrusted_site.ts'

interface TestOptions extends Partial<Options> {
  /** Of a window with another program. */
  readonly folder?: string
  readonly size?: { readonly width: number; readonly height: number }
  /** The window is installed by this start. */
  readonly isFirstStart?: boolean
  /** For tests of movements, of the time between frames, and of a hidden window, which has a clock of its own. */
  readonly movesAsForPeople?: boolean
}

// The window speaks the system's language, and tests read what it says.
process.env.LC_ALL = 'C'
process.env.VEXLAN_KEEPS_SECRETS_IN_PROFILE = 'yes'
// The first run and the guides have tests of their own, which say so.
process.env.VEXLAN_SKIPS_INTRODUCTIONS = 'yes'

const profiles: string[] = []
process.once('exit', () => {
  // Browsers that were ended by a test may still write a last word.
  for (const folder of profiles) rmSync(folder, { recursive: true, force: true, maxRetries: 20 })
})

/** A fresh profile folder; pass it to a second browser to see what the first one left. It goes when the tests end. */
export function newProfile(): string {
  const folder = mkdtempSync(join(tmpdir(), 'vexlan-测试-'))
  profiles.push(folder)
  return folder
}

/** From now on Chromium has a camera and a microphone, which test machines have not. */
export function addCamera(): void {
  addEngineOption('--use-fake-device-for-media-stream')
}

/** From now on there is no site of this name, also on machines with a network. */
export function hideSite(host: string): void {
  addEngineOption(`--host-rules='MAP ${host} ~NOTFOUND'`)
}

/**
 * From now on browsers opened with `headless: false` need no display, and also show what the engine has besides our window,
 * such as its question how to print.
 */
export function showToNobody(): void {
  addEngineOption('--ozone-platform=headless')
}

function addEngineOption(option: string): void {
  const program = join(newProfile(), 'chromium')
  writeFileSync(program, `#!/bin/sh\nexec '${findChromium()}' ${option} "$@"\n`, { mode: 0o755 })
  process.env.CHROMIUM_PATH = program
}

/** From now on the engine trusts a server with this certificate, whatever its name. */
export function trustIdentity(identity: keyof typeof identities): void {
  const key = new X509Certificate(identities[identity].cert).publicKey.export({ type: 'spki', format: 'der' })
  const hash = createHash('sha256').update(key).digest('base64')
  addEngineOption(`--ignore-certificate-errors-spki-list=${hash}`)
}

/** Until the test ends, browsers that it opens find these hosts on this machine. */
export function addHosts(test: TestEnd, hosts: string, port: number): void {
  const program = join(newProfile(), 'chromium')
  const script = `#!/bin/sh
for each do
  shift
  case "$each" in --host-resolver-rules=*) each="$each,MAP ${hosts} 127.0.0.1:${port}" ;; esac
  set -- "$@" "$each"
done
exec '${findChromium()}' "$@"
`
  writeFileSync(program, script, { mode: 0o755 })
  const { CHROMIUM_PATH: usual } = process.env
  process.env.CHROMIUM_PATH = program
  test.after(() => {
    if (usual === undefined) delete process.env.CHROMIUM_PATH
    else process.env.CHROMIUM_PATH = usual
  })
}

/**
 * The engine's folder after its first start, for all tests of a run that begin with an empty profile. By itself, each
 * would install the window anew, which takes as long as everything else in a start.
 */
export async function keepFirstStart(): Promise<void> {
  const profile = mkdtempSync(join(tmpdir(), 'first-start-'))
  const browser = await openTestBrowser({ after() {} }, { profile })
  await browser.close()
  process.env[firstStart] = join(profile, 'engine')
}

const firstStart = 'VEXLAN_ENGINE_AFTER_FIRST_START'

function takeFirstStart(profile: string): void {
  const source = process.env[firstStart]
  const engine = join(profile, 'engine')
  // Whoever has prepared the profile may have made the folder.
  if (source === undefined || existsSync(join(engine, 'Local State'))) return
  // The engine takes icons of another age for changed ones, and then runs a dozen programs to set up the window anew.
  cpSync(source, engine, { recursive: true, verbatimSymlinks: true, preserveTimestamps: true })
}

/** The real browser with a profile of its own, without a display. It closes when the test ends. */
export async function openTestBrowser(
  test: TestEnd,
  { folder, isFirstStart, movesAsForPeople, ...options }: TestOptions = {},
): Promise<Browser> {
  const defaults = { headless: true, urls: [], size: { width: 1000, height: 800 } }
  const { profile = newProfile() } = options
  if (!isFirstStart) takeFirstStart(profile)
  const browser = await openBrowser({ ...defaults, ...options, profile }, folder)
  if (!browser) throw new Error('another browser has this profile')
  test.after(() => browser.close())
  bePatient(browser)
  await browser.window.waitForSelector('[data-startup="ready"], [data-startup="failed"]')
  // Set by the test runner: benches, and whoever takes pictures to look at, get everything.
  if (process.env.NODE_TEST_CONTEXT) {
    await paintCheaply(browser.window)
    if (!movesAsForPeople) await moveFast(browser.window)
  }
  return browser
}

/**
 * Without a GPU, blurred backgrounds, faded edges and endless turning take up to a third of a test's work, and only a person
 * sees them. What was faded stays a layer of its own, so that nothing lies above another thing than before.
 */
function paintCheaply(window: Page): Promise<unknown> {
  // As text: benches and scripts import this file too, and theirs know no document.
  return window.evaluate(`(() => {
    const visit = ({ cssRules }) => {
      for (const rule of cssRules) {
        const { style } = rule
        if (rule instanceof CSSStyleRule) {
          if (style.backdropFilter) style.backdropFilter = 'none'
          if (style.animation.includes('infinite')) style.animationPlayState = 'paused'
          if (style.mask || style.maskImage) {
            style.mask = 'none'
            style.isolation = 'isolate'
          }
        }
        if (rule.cssRules) visit(rule)
      }
    }
    for (const sheet of document.styleSheets) visit(sheet)
  })()`)
}

/**
 * Tests wait for most movements, and each frame of one costs as much as a step of the test. Every movement still has its
 * beginning, its way and its end, in a quarter of the time.
 */
async function moveFast(window: Page): Promise<void> {
  const pace = 4
  await window.evaluate(`{
    const next = requestAnimationFrame
    requestAnimationFrame = (step) => next((nowMs) => step(nowMs * ${pace}))
  }`)
  const session = await window.createCDPSession()
  await session.send('Animation.enable')
  await session.send('Animation.setPlaybackRate', { playbackRate: pace })
}

/** With the window and with every page that a test waits for. */
function bePatient({ window, chromium }: Browser): void {
  window.setDefaultTimeout(patienceMs)
  const { waitForTarget } = chromium
  chromium.waitForTarget = async (isWanted, options) => {
    const target = await waitForTarget.call(chromium, isWanted, { timeout: patienceMs, ...options })
    const { asPage } = target
    target.asPage = async () => {
      const page = await asPage.call(target)
      page.setDefaultTimeout(patienceMs)
      const { type } = page
      if (Object.hasOwn(page, 'type')) return page
      // Until a page is drawn for the first time, the engine drops every key.
      page.type = async (...typed) => {
        await drawn(page)
        await type.apply(page, typed)
      }
      return page
    }
    return target
  }
}

const pictureMs = 1000

/**
 * Resolves when everything in the window has been drawn. Until then a click goes to what a person still sees in its
 * place, such as the live page below a question.
 */
export async function drawn(window: Page): Promise<void> {
  const session = await window.createCDPSession()
  // The engine draws anew for every picture.
  const options = { format: 'jpeg', quality: 0, optimizeForSpeed: true } as const
  const picture = session.send('Page.captureScreenshot', options)
  if (!(await inTime(pictureMs, picture))) await Promise.race([picture, firstFrame(session)])
  await session.detach()
}

/** The files of a closed browser that hold one of these texts, whichever way it is written. */
export function filesNaming(profile: string, texts: readonly string[]): readonly string[] {
  const forms = texts.flatMap((text) => [Buffer.from(text), Buffer.from(text, 'utf16le')])
  const files = readdirSync(profile, { recursive: true, encoding: 'utf8' }).filter((name) =>
    statSync(join(profile, name)).isFile(),
  )
  if (!files.includes('running.pid')) throw new Error(`no browser has used ${profile}`)
  return files.filter((name) => {
    const content = readFileSync(join(profile, name))
    return forms.some((form) => content.includes(form))
  })
}

/** Elements carry their key as `data-testid`. */
export function element(page: Page, key: string): Promise<ElementHandle | null> {
  return page.waitForSelector(`[data-testid="${key}"]`)
}

/** Presses it once it stands still and can be pressed. */
export function clickOn(page: Page, key: string, options?: { readonly button: 'right' }): Promise<void> {
  return page.locator(`[data-testid="${key}"]:not([aria-disabled="true"], [inert] *)`).click(options)
}
