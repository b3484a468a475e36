import type { Page } from 'puppeteer-core'
import { drawn } from './test_browser.ts'

/** Somebody at the pages of the account, who finds everything by its key. */
export function accountVisitor(window: Page) {
  const inFront = (key: string) => `[data-testid="${key}"]:not([inert] *)`
  const sees = (key: string, text = '') =>
    window.waitForSelector(text === '' ? inFront(key) : `${inFront(key)} ::-p-text(${text})`)
  const press = async (...keys: readonly string[]) => {
    for (const key of keys) {
      await drawn(window)
      await window.locator(inFront(key)).click()
    }
  }
  const fill = async (key: string, text: string) => {
    await sees(key)
    await window.locator(inFront(key)).fill(text)
  }
  const visitor = {
    sees,
    press,
    fill,
    valueOf: async (key: string) => (await sees(key))?.evaluate((field) => (field as HTMLInputElement).value),
    isGone: (key: string) => window.waitForSelector(inFront(key), { hidden: true }),
    async giveServer(address: string) {
      await fill('account-server-address', address)
      await press('account-server-connect')
    },
    async askForCode(email: string) {
      await fill('account-flow-email', email)
      await press('login-agreement-checkbox', 'account-flow-submit')
      await sees('account-flow-code')
    },
    async typeCode(code: string) {
      await fill('account-flow-code', code)
      await press('account-flow-submit')
    },
    /** From a sign-in page that knows no server yet. */
    async signIn({ address, codeFor }: AccountServer, email: string) {
      await visitor.giveServer(address)
      await visitor.askForCode(email)
      await visitor.typeCode(codeFor(email))
      await visitor.isGone('account-auth-page')
    },
  }
  return visitor
}

interface AccountServer {
  readonly address: string
  codeFor(email: string): string
}
