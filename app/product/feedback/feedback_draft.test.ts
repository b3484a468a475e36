import assert from 'node:assert/strict'
import { mkdtempSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { test } from 'node:test'
import { feedbackService } from '../../../server/feedback/feedback_service.ts'
import { FeedbackStore } from '../../../server/feedback/feedback_store.ts'
import { testWindow } from '../../../tests/test_window.ts'

const { editDraft, feedbackDraftProvider, submitDraft } = await import('./feedback_draft.ts')
const { feedbackRepository } = await import('./feedback_repository.ts')
const { countLetters } = await import('../../l10n/letters.ts')
const { store } = await import('../../platform/store.ts')

test('what was written stays until the service has it', async (t) => {
  assert.equal(await submitDraft(), undefined)
  editDraft({ title: '  ', content: 'Tell me' })
  assert.equal(await submitDraft(), undefined)
  editDraft({ category: 'question', title: ' Why? ' })
  assert.equal(await submitDraft(), false)
  assert.deepEqual(store.get(feedbackDraftProvider), {
    category: 'question',
    title: ' Why? ',
    content: 'Tell me',
  })

  const file = join(mkdtempSync(join(tmpdir(), 'feedback-')), 'feedback.sqlite')
  const server = createServer(feedbackService(file)).listen(0, '127.0.0.1')
  await new Promise((resolve) => server.once('listening', resolve))
  t.after(() => {
    server.closeAllConnections()
    server.close()
  })
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  Object.assign(testWindow.core.options, { feedbackService: { address, name: 'tests' } })
  assert.equal(await submitDraft(), true)
  assert.deepEqual(store.get(feedbackDraftProvider), { category: 'question', title: '', content: '' })

  const sending = { category: 'bug', title: 'A', content: 'B' } as const
  await feedbackRepository.submit({ ...sending, version: '👋'.repeat(40) })
  await feedbackRepository.submit({ ...sending, version: '  ' })
  assert.equal((await feedbackRepository.submit({ ...sending, title: ' ', version: '1' })).outcome, 'failure')
  const { items } = new FeedbackStore(file).list(null, { limit: 10, offset: 0 })
  assert.deepEqual(
    items.map(({ title, version }) => [title, version]),
    [
      ['A', null],
      ['A', '👋'.repeat(32)],
      ['Why?', '1.2.3 (Build 4)'],
    ],
  )
})

test('an emoji counts as one character', () => {
  assert.deepEqual(['', 'a', '👨‍👩‍👧', 'é字'].map(countLetters), [0, 1, 1, 2])
})
