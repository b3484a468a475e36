import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { parseArgs } from 'node:util'
import { openProfile } from '../../host/profile.ts'
import { feedbackFileName } from '../../host/services.ts'
import { FeedbackStore, type StoredFeedback, statuses } from './feedback_store.ts'

const usage = `npm run feedback [-- options]                 lists the feedback kept on this computer
npm run feedback -- [options] NUMBER          shows one with its conversation
npm run feedback -- [options] NUMBER ANSWER   answers it as staff

  --profile DIR     where the browser keeps everything (default: the system's place for application data)
  --status STATUS   ${statuses.join(', ')}`

/** The staff's side of the feedback that this computer keeps. */
function run(): string {
  const { values, positionals } = parseArgs({
    allowPositionals: true,
    options: { profile: { type: 'string' }, status: { type: 'string' } },
  })
  const [id, ...words] = positionals
  const status = statuses.find((known) => known === values.status)
  if (values.status !== undefined && !status) throw new Error(`There is no status ${values.status}.`)
  const file = join(openProfile(values.profile).support, feedbackFileName)
  if (!existsSync(file)) return 'No feedback yet.'
  const store = new FeedbackStore(file)
  if (id === undefined) {
    const { items } = store.list(null, { limit: 100, offset: 0 })
    return items.map(headline).join('\n') || 'No feedback yet.'
  }
  const found = store.find(Number(id), null)
  if (!found) throw new Error(`There is no feedback ${id}.`)
  const body = words.join(' ').trim()
  if (body !== '') store.say(found.id, 'admin', body)
  if (status) store.setStatus(found.id, status)
  return conversation(store, store.find(found.id, null) ?? found)
}

function headline({ id, status, category, title, platform, version, accountId }: StoredFeedback): string {
  const account = accountId === null ? null : `account ${accountId}`
  return [id, status, category, title, platform, version, account].filter((part) => part !== null).join('  ')
}

function conversation(store: FeedbackStore, feedback: StoredFeedback): string {
  const said = store.messages(feedback.id).messages.map(({ author, body }) => `${author}: ${body}`)
  return [headline(feedback), '', feedback.content, ...said].join('\n')
}

try {
  console.log(run())
} catch (error) {
  console.error(`${(error as Error).message}\n\n${usage}`)
  process.exitCode = 1
}
