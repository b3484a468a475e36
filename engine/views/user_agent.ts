import { release } from 'node:os'
import type { Browser, Page, Protocol } from 'puppeteer-core'

type Override = Protocol.Emulation.SetUserAgentOverrideRequest
type Metadata = Protocol.Emulation.UserAgentMetadata
type Brand = Protocol.Emulation.UserAgentBrandVersion

/** What the Chromium in use says of itself outside of our page views. */
export interface EngineIdentity {
  readonly userAgent: string
  readonly version: string
  readonly brands: readonly Brand[]
}

export async function readEngineIdentity(chromium: Browser, window: Page): Promise<EngineIdentity> {
  const version = (await chromium.version()).split('/')[1] as string
  const userAgent = await chromium.userAgent()
  const brands = (await window.evaluate('navigator.userAgentData.brands')) as Brand[]
  return { userAgent: userAgent.replace('HeadlessChrome', 'Chrome'), version, brands }
}

/**
 * The override that makes a view name itself so, in its client hints too. Every view needs one, also with the
 * engine's own text: left alone, a page view adds a brand of its own, by which sites could tell it apart.
 */
export function userAgentOverride(engine: EngineIdentity, text: string | undefined): Override {
  const userAgent = text || engine.userAgent
  const userAgentMetadata = clientHints(engine, userAgent)
  const platform = platforms.find(({ mark }) => userAgent.includes(mark))?.navigatorPlatform
  return { userAgent, platform, userAgentMetadata }
}

interface Platform {
  /** In the user agent. */
  readonly mark: string
  /** In the client hints. */
  readonly name: string
  readonly navigatorPlatform: string
  readonly version: () => string
}

// Android comes first: its user agents say Linux as well.
const platforms: readonly Platform[] = [
  { mark: 'Android', name: 'Android', navigatorPlatform: 'Linux armv81', version: () => '10.0.0' },
  { mark: 'Windows NT', name: 'Windows', navigatorPlatform: 'Win32', version: windowsVersion },
  { mark: 'Macintosh', name: 'macOS', navigatorPlatform: 'MacIntel', version: macVersion },
  { mark: 'Linux', name: 'Linux', navigatorPlatform: 'Linux x86_64', version: () => '' },
]

/** Chromium counts Windows by its programming interface: 11 begins at 13. */
function windowsVersion(): string {
  const build = Number(release().split('.')[2])
  return build >= 22000 ? '15.0.0' : '10.0.0'
}

/** Darwin runs nine ahead of macOS up to 15, which 26 followed. */
function macVersion(): string {
  const darwin = Number.parseInt(release(), 10)
  return `${darwin > 24 ? darwin + 1 : darwin - 9}.0.0`
}

/** None for a user agent that is no Chrome: other browsers send no hints. */
function clientHints(engine: EngineIdentity, userAgent: string): Metadata | undefined {
  const major = /Chrome\/(\d+)/.exec(userAgent)?.[1]
  const platform = platforms.find(({ mark }) => userAgent.includes(mark))
  if (!major || !platform) return undefined
  const engineMajor = engine.version.split('.')[0]
  const mobile = /\bMobile\b/.test(userAgent)
  const brands = engine.brands.map(({ brand, version }) => ({
    brand,
    version: version === engineMajor ? major : version,
  }))
  const fullVersion = (version: string) => (version === engineMajor ? engine.version : `${version}.0.0.0`)
  return {
    brands,
    fullVersionList: brands.map(({ brand, version }) => ({ brand, version: fullVersion(version) })),
    platform: platform.name,
    platformVersion: platform.version(),
    // Every phone says "K" in its user agent.
    architecture: mobile ? '' : process.arch.startsWith('arm') ? 'arm' : 'x86',
    bitness: mobile ? '' : '64',
    model: mobile ? 'K' : '',
    mobile,
    formFactors: [mobile ? 'Mobile' : 'Desktop'],
  }
}

/** A request that was made before its view had the override, as it would be with it. */
export function withUserAgent(
  headers: Readonly<Record<string, string>>,
  { userAgent, userAgentMetadata: hints }: Override,
): Record<string, string> {
  const texts: Record<string, string | undefined> = {
    'user-agent': userAgent,
    'sec-ch-ua': hints && brandList(hints.brands),
    'sec-ch-ua-mobile': hints && (hints.mobile ? '?1' : '?0'),
    'sec-ch-ua-platform': hints && quoted(hints.platform),
    'sec-ch-ua-platform-version': hints && quoted(hints.platformVersion),
    'sec-ch-ua-full-version-list': hints && brandList(hints.fullVersionList),
    'sec-ch-ua-arch': hints && quoted(hints.architecture),
    'sec-ch-ua-bitness': hints && quoted(hints.bitness),
    'sec-ch-ua-model': hints && quoted(hints.model),
  }
  const changed = Object.entries(headers).map(([name, value]) => {
    const key = name.toLowerCase()
    return [name, key in texts ? texts[key] : value] as const
  })
  return Object.fromEntries(changed.filter((header): header is [string, string] => header[1] !== undefined))
}

function brandList(brands: readonly Brand[] = []): string {
  return brands.map(({ brand, version }) => `${quoted(brand)};v=${quoted(version)}`).join(', ')
}

function quoted(text = ''): string {
  return `"${text}"`
}
