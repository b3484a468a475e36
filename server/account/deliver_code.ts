import { randomInt } from 'node:crypto'
import type { Settings } from '../program/settings.ts'

/** Sends somebody a code. It fails when the code can't have arrived. */
export type SendCode = (email: string, code: string) => Promise<void>

const patienceMs = 30_000

export async function mailCodes({ server, from }: Settings['mail']): Promise<SendCode> {
  const { createTransport } = await import('nodemailer')
  const patience = { connectionTimeout: patienceMs, greetingTimeout: patienceMs, socketTimeout: patienceMs }
  const transport = createTransport({ url: server, ...patience } as { url: string })
  return async (email, code) => {
    const to = { name: '', address: email }
    await transport.sendMail({ from, to, subject: `Vexlan: ${code}`, text: textOfMail(code) })
  }
}

export function showCodes(print: (line: string) => void): SendCode {
  return async (email, code) => print(`Code for ${email}: ${code}`)
}

function textOfMail(code: string): string {
  return `${code}

Your code for Vexlan. It is valid for ten minutes. If you have not asked for it, do nothing.

你的 Vexlan 验证码，十分钟内有效。如果不是你本人操作，请忽略此邮件。
`
}

interface Outcome {
  readonly tookMs: number
  readonly hasArrived: boolean
}

const rememberedOutcomes = 20

/**
 * Who asks can't tell whether a code has gone out: where nobody may have one, it goes as with one of the last that have.
 */
export class CodeDelivery {
  readonly #send: SendCode
  readonly #outcomes: Outcome[]

  /** `usualMs` counts until the first one has gone out. */
  constructor(send: SendCode, usualMs: number) {
    this.#send = send
    this.#outcomes = [{ tookMs: usualMs, hasArrived: true }]
  }

  async send(email: string, code: string | undefined): Promise<boolean> {
    if (code === undefined) {
      const { tookMs, hasArrived } = this.#outcomes[randomInt(this.#outcomes.length)] as Outcome
      if (tookMs > 0) await new Promise((resolve) => setTimeout(resolve, tookMs))
      return hasArrived
    }
    const begunAt = performance.now()
    const hasArrived = await this.#send(email, code).then(
      () => true,
      (error: { code?: string; responseCode?: number }) => {
        // Its message may hold the address.
        console.error(`A code could not be sent: ${error.code ?? 'no reason'} ${error.responseCode ?? ''}`)
        return false
      },
    )
    this.#outcomes.push({ tookMs: Math.round(performance.now() - begunAt), hasArrived })
    if (this.#outcomes.length > rememberedOutcomes) this.#outcomes.shift()
    return hasArrived
  }
}
