import { json } from './wire/wire.ts'

type Facts = Readonly<Record<string, string | number | boolean>>

/** Why somebody is stuck at a sign-in: words of ours, numbers and times. Never an address, a code or a password. */
export interface SignInReport {
  readonly timestampMs: number
  readonly level: 'warning' | 'error'
  /** What has happened, as `auth_attempt_stalled`. */
  readonly name: string
  readonly code: string
  readonly stage: string
  readonly facts: Facts
  readonly steps: readonly SignInStep[]
}

export interface SignInStep {
  readonly name: string
  readonly elapsedMs: number
  readonly facts: Facts
}

export const SignInReport = json<SignInReport>('SignInReport')
