import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { join } from 'node:path'
import { test } from 'node:test'
import { setTimeout as pause } from 'node:timers/promises'
import { eventually } from './eventually.ts'
import { drawn, newProfile, openTestBrowser } from './test_browser.ts'
import { startTestSite } from './test_site.ts'

const key = (name: string) => `[data-testid="${name}"]:not([inert] *)`

test('an upgrade shows its notes once, and a newer release until it is refused; neither takes a half-typed address', async (t) => {
  const notes = JSON.stringify([
    { version: '9.0.0', notes: { en: ['Wings\nIt flies now'] } },
    { version: '0.1.0', notes: { en: ['Feet\nIt walks'] } },
  ])
  const asked = new Set<string | undefined>()
  const answer = (text: string) => (request: IncomingMessage, response: ServerResponse) => {
    asked.add(request.url)
    response.end(text)
  }
  const site = await startTestSite(t, { '/release-notes.json': answer(notes), '/typed': answer('Typed') })
  const profile = newProfile()
  const file = (name: string) => join(profile, 'support', name)
  mkdirSync(join(profile, 'support'))
  writeFileSync(file('services.json'), JSON.stringify({ site: site.origin }))
  writeFileSync(
    file('onboarding_completion.json'),
    JSON.stringify({ initial_setup: { version: 3, completedAtMs: 1 } }),
  )
  writeFileSync(file('release_history'), '0.0.9')
  const { window } = await openTestBrowser(t, { profile })
  await window.keyboard.type(site.url('/typed'))
  while (!asked.has('/release-notes.json')) await pause(20)
  await pause(200)
  await window.keyboard.press('Enter')
  while (!asked.has('/typed')) await pause(20)
  await window.waitForSelector(`${key('release-notes-online')} ::-p-text(It flies now)`)
  await drawn(window)
  await window.locator(key('release-notes-suppress')).click()
  await window.waitForSelector(key('release-notes-online'), { hidden: true })
  await eventually(() => readFileSync(file('release_update_suppressed'), 'utf8'), '9.0.0')
  await window.waitForSelector(`${key('release-notes-page')} ::-p-text(It walks)`)
  while (readFileSync(file('release_history'), 'utf8') !== '0.1.0') await pause(20)
})
