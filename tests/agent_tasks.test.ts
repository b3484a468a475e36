import assert from 'node:assert/strict'
import { test } from 'node:test'
import { mailPassword } from './agent_sites/mail.ts'
import { agentTasks } from './agent_sites/tasks.ts'
import { openAgentWorld } from './agent_world.ts'
import { eventually } from './eventually.ts'
import { filesNaming } from './test_browser.ts'

test('what a person asks for is done on the sites', async (t) => {
  const { sites, server, profile, person, play } = await openAgentWorld(t)
  await person.press('browser-desktop-menu', 'bookmarks')
  for (const task of agentTasks) {
    await t.test(task.name, async () => {
      play(task)
      await person.haveDone(task)
      await eventually(() => task.found({ sites, bookmarks: person.bookmarks() }), task.wanted)
      if (task.name !== 'offers') return
      // The list was open all the time, and new ones come last.
      await person.closeChat()
      await person.window.mouse.move(700, 500)
      await person.window.mouse.wheel({ deltaY: 10_000 })
      await person.window.waitForSelector('::-p-text(http://outlet.test/p/alma)')
    })
  }
  assert.deepEqual(
    server.requests.filter((request) => JSON.stringify(request.body ?? '').includes(mailPassword)),
    [],
  )
  await person.browser.close()
  assert.deepEqual(filesNaming(profile, [mailPassword]), [])
})
