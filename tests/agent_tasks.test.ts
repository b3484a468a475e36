import assert from 'node:assert/strict'
import { test } from 'node:test'
import { agentTasks } from './agent_sites/tasks.ts'
import { openAgentWorld } from './agent_world.ts'

test('what a person asks for is done on the sites', async (t) => {
  const { sites, person, play } = await openAgentWorld(t)
  for (const task of agentTasks) {
    await t.test(task.name, async () => {
      play(task)
      if (task.page) await person.openPage(task.page)
      await person.askInNewChat(task.ask)
      await person.waitForEnd(() => person.help(task.person))
      assert.deepEqual(task.found({ sites, bookmarks: person.bookmarks() }), task.wanted)
    })
  }
})
