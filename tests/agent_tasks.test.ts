import assert from 'node:assert/strict'
import { test } from 'node:test'
import { mailPassword } from './agent_sites/mail.ts'
import { agentTasks } from './agent_sites/tasks.ts'
import { openAgentWorld } from './agent_world.ts'
import { filesNaming } from './test_browser.ts'

test('what a person asks for is done on the sites', async (t) => {
  const { sites, server, profile, person, play } = await openAgentWorld(t)
  for (const task of agentTasks) {
    await t.test(task.name, async () => {
      play(task)
      await person.haveDone(task)
      assert.deepEqual(task.found({ sites, bookmarks: person.bookmarks() }), task.wanted)
    })
  }
  assert.deepEqual(
    server.requests.filter((request) => JSON.stringify(request.body ?? '').includes(mailPassword)),
    [],
  )
  await person.browser.close()
  assert.deepEqual(filesNaming(profile, [mailPassword]), [])
})
