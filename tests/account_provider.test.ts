import { rmSync } from 'node:fs'
import { after, test } from 'node:test'
import { testServer } from './account_person.ts'
import { accountVisitor } from './account_visitor.ts'
import { buildTestWindow } from './build_test_window.ts'
import { newProfile, openTestBrowser } from './test_browser.ts'

const folder = await buildTestWindow('tests/account_provider_window.ts')
after(() => rmSync(folder, { recursive: true }))

test('somebody whom another provider knows signs in, adds an address, unlinks and links; the last way in stays', async (t) => {
  const exchange = async (subject: string) => ({ subject, needsEmail: false })
  const provider = { key: 'wechat', platforms: ['android'], sortOrder: 1, exchange }
  const server = await testServer(t, {}, { providers: [provider] })
  const { window } = await openTestBrowser(t, { folder, size: { width: 430, height: 930 } })
  const { press, sees, fill, giveServer, typeCode } = accountVisitor(window)
  const unlink = () => press('browser-account-binding-wechat', 'account-unlink-confirm')

  await press('browser-home-account-button', 'browser-account-login-button')
  await giveServer(server.address)
  await press('account-external-wechat', 'external-login-agreement-dismiss')
  await press('login-agreement-checkbox', 'account-external-wechat', 'browser-account-security-button')
  await unlink()
  await window.waitForSelector('::-p-text(only sign-in method)')

  await press('account-security-changeEmail')
  await fill('account-flow-email', 'ann@example.com')
  await press('account-flow-submit')
  await sees('account-flow-code')
  await typeCode(server.codeFor('ann@example.com'))
  await press('account-flow-done', 'browser-account-login-button', 'login-agreement-checkbox')
  await press('account-external-wechat', 'browser-account-security-button')
  await sees('account-security-changeEmail', 'ann•••@example.com')
  await unlink()
  await sees('browser-account-binding-wechat', '+ Link')
  await press('browser-account-binding-wechat')
  await sees('browser-account-settings-page', '1 sign-in method linked')
})

test('an account that has to get an address says so by itself, also after a restart', async (t) => {
  let needsEmail = false
  const exchange = async (subject: string) => ({ subject, needsEmail })
  const provider = { key: 'wechat', platforms: ['android'], sortOrder: 1, exchange }
  const server = await testServer(t, {}, { providers: [provider] })
  const options = { folder, profile: newProfile(), size: { width: 430, height: 930 } }
  const first = await openTestBrowser(t, options)
  const before = accountVisitor(first.window)
  await before.press('browser-home-account-button', 'browser-account-login-button')
  await before.giveServer(server.address)
  await before.press('login-agreement-checkbox', 'account-external-wechat', 'browser-account-security-button')
  await before.press('browser-account-logout-button', 'browser-account-logout-confirm')
  needsEmail = true
  await before.press('browser-account-login-button', 'login-agreement-checkbox', 'account-external-wechat')
  await before.sees('account-auth-page', 'Upgrade your account')
  await before.press('account-auth-back')
  await before.sees('browser-account-login-button')
  await first.close()

  const { window } = await openTestBrowser(t, options)
  const later = accountVisitor(window)
  await later.sees('account-auth-page', 'Upgrade your account')
  await later.askForCode('ann@example.com')
  await later.typeCode(server.codeFor('ann@example.com'))
  await later.isGone('account-auth-page')
  await later.press('browser-home-account-button')
  await later.sees('browser-account-overview-page', 'ann')
})
