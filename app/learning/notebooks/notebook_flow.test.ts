import assert from 'node:assert/strict'
import { test } from 'node:test'
import '../../../tests/test_window.ts'

const { store } = await import('../../platform/store.ts')
const { savePreference } = await import('../../settings/preferences/preference_store.ts')
const { learningRepository } = await import('../learning_repository.ts')
const { notebookFlow } = await import('./notebook_flow.ts')

async function until(isSo: () => boolean): Promise<void> {
  while (!isSo()) await new Promise((resolve) => setTimeout(resolve, 5))
}

/** A notebook that somebody looks at, and the stages that they have seen. */
async function shownNotebook() {
  const created = await learningRepository.createNotebook('Physics')
  assert.ok(created.outcome === 'success')
  const { id } = created.value
  const flow = notebookFlow(id)
  const stages: string[] = []
  const state = () => store.get(flow.provider)
  store.sub(flow.provider, () => {
    const stage = state()?.stage
    if (stage && stage !== stages.at(-1)) stages.push(stage)
  })
  const stands = (stage: string) => until(() => state()?.stage === stage)
  await stands('empty')
  const add = async (title: string) => {
    await learningRepository.addText(id, { title, markdown: `# ${title}\n\nThis is so.` })
    await until(() => state()?.materials.some(({ name }) => name === title) === true)
  }
  return { flow, stages, state, stands, add }
}

test('a notebook goes from its material over the review to its levels, and to the review again with more', async () => {
  const { flow, stages, state, stands, add } = await shownNotebook()
  await add('Light')
  await flow.startPreview()
  assert.equal(state()?.previews.get('Light')?.extractedText, 'Light\n\nThis is so.')
  assert.equal(await flow.startCompilation(), true)
  await stands('ready')
  flow.resetAfterReview()
  await add('Sound')
  await stands('materials')
  const seen = stages.filter((stage) => stage !== 'compiling')
  assert.deepEqual(seen, ['empty', 'materials', 'previewing', 'confirming', 'starting', 'ready', 'materials'])
  assert.deepEqual(
    state()?.path?.units.map(({ title }) => title),
    ['Light'],
  )
})

test('nothing else begins while something goes on, and a review that was closed comes back no more', async () => {
  const { flow, state, stands, add } = await shownNotebook()
  await add('Light')
  const review = flow.startPreview()
  assert.equal(await flow.deleteMaterial('Light'), false)
  flow.resetAfterReview()
  assert.equal(await flow.deleteMaterial('Light'), true)
  await review
  await stands('empty')
  assert.equal(state()?.previews.size, 0)
})

test('what fails says why and changes nothing else', async () => {
  const { flow, state, add } = await shownNotebook()
  await add('Light')
  await savePreference('browser-ai-enabled', false)
  assert.equal(await flow.startCompilation(), false)
  assert.match(String(state()?.error), /AI/)
  assert.equal(state()?.stage, 'materials')
  await savePreference('browser-ai-enabled', true)
  assert.equal(await flow.renameNotebook('Optics'), true)
  await until(() => state()?.notebook.name === 'Optics')
})
