import type { SignInStep } from '../../../protocol/sign_in_report.ts'
import type { ExternalAuthIntent } from '../external/external_auth.ts'

export type AuthEntryPoint = 'account' | 'onboarding' | 'syncGate' | 'unknown'
export type AuthFlowStage =
  'beforeAttempt' | 'nativeAuthorization' | 'serverAuth' | 'associationInput' | 'sessionApply'

/** One visit of the sign-in page, or one attempt with another provider, and what has happened in it. */
export interface SignInRecord {
  readonly id: string
  /** None for an attempt from elsewhere. */
  readonly pageVisitId: string
  readonly page: 'accountLogin' | 'unknown'
  readonly entryPoint: AuthEntryPoint
  readonly isAttempt: boolean
  readonly provider?: string
  readonly intent?: ExternalAuthIntent
  readonly startedAtMs: number
  /** From here the times of its steps count. */
  readonly originMs: number
  steps: readonly SignInStep[]
  sequence: number
  stage: AuthFlowStage
  hadStall: boolean
  endedAtMs?: number
  readonly shownProviders: Set<string>
}

const mostSteps = 96
const mostBytes = 131_072

export function keepStep(record: SignInRecord, step: SignInStep): void {
  record.steps = [...record.steps, step].slice(-mostSteps)
}

/** The oldest go first, and those of page visits before those of attempts. */
export function trimSteps(records: readonly SignInRecord[]): void {
  const sizeOf = ({ facts }: SignInStep) => new TextEncoder().encode(JSON.stringify(facts)).length + 128
  let bytes = records.flatMap(({ steps }) => steps.map(sizeOf)).reduce((sum, size) => sum + size, 0)
  for (const record of records) {
    while (bytes > mostBytes && record.steps[0]) {
      bytes -= sizeOf(record.steps[0])
      record.steps = record.steps.slice(1)
    }
  }
}

export function snakeCase(name: string): string {
  return name.replace(/[A-Z]/g, (letter) => `_${letter.toLowerCase()}`)
}

export function durationBucket(ms: number): string {
  if (ms < 1000) return 'under_1s'
  if (ms < 5000) return '1s_to_5s'
  if (ms < 30_000) return '5s_to_30s'
  return ms < 120_000 ? '30s_to_120s' : 'over_120s'
}

/** What a person can read out to whoever helps them. */
export function shortCode(id: string): string {
  const digits = id
    .replace(/[^\da-f]/gi, '')
    .toUpperCase()
    .padStart(8, '0')
  return `${digits.slice(0, 4)}-${digits.slice(4, 8)}`
}

/** 32 hexadecimal digits. */
export function newId(): string {
  return crypto.randomUUID().replaceAll('-', '')
}
