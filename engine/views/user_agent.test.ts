import assert from 'node:assert/strict'
import { test } from 'node:test'
import { userAgentOverride, withUserAgent } from './user_agent.ts'

const chrome = (version: string) => `AppleWebKit/537.36 (KHTML, like Gecko) Chrome/${version}.0.0.0`
const engine = {
  userAgent: `Mozilla/5.0 (X11; Linux x86_64) ${chrome('156')} Safari/537.36`,
  version: '156.0.8078.159',
  brands: [
    { brand: 'Not:A-Brand', version: '8' },
    { brand: 'Chromium', version: '156' },
  ],
}

test('client hints tell the same story as the user agent', () => {
  const asked = {
    'User-Agent': 'old',
    'sec-ch-ua': 'old',
    'sec-ch-ua-mobile': 'old',
    'sec-ch-ua-platform': 'old',
    'sec-ch-ua-full-version-list': 'old',
    accept: '*/*',
  }
  const sent = (userAgent?: string) =>
    Object.values(withUserAgent(asked, userAgentOverride(engine, userAgent)))

  const older = `Mozilla/5.0 (Linux; Android 10; K) ${chrome('144')} Mobile Safari/537.36`
  const other = 'Mozilla/5.0 (X11; Linux x86_64; rv:140.0) Gecko/20100101 Firefox/140.0'
  const brands = (version: string) => `"Not:A-Brand";v="8", "Chromium";v="${version}"`
  const fullVersions = (version: string) => `"Not:A-Brand";v="8.0.0.0", "Chromium";v="${version}"`
  assert.deepEqual(
    [sent(), sent(older), sent(other)],
    [
      [engine.userAgent, brands('156'), '?0', '"Linux"', fullVersions(engine.version), '*/*'],
      [older, brands('144'), '?1', '"Android"', fullVersions('144.0.0.0'), '*/*'],
      [other, '*/*'],
    ],
  )
})
