import assert from 'node:assert/strict'
import { type ChildProcess, execFileSync, spawn } from 'node:child_process'
import { randomBytes } from 'node:crypto'
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type TestContext, test } from 'node:test'
import { fileURLToPath } from 'node:url'
import { accountPerson, refusalOf } from '../../tests/account_person.ts'
import { lossyWay } from '../../tests/lossy_way.ts'
import { portToKeep } from '../../tests/test_site.ts'

const program = fileURLToPath(new URL('run_server.ts', import.meta.url))

/** As somebody runs it in a terminal. */
function terminal(test: TestContext, folder: string) {
  let running: ChildProcess | undefined
  let printed = ''
  const kill = async () => {
    if (!running || running.exitCode !== null || running.signalCode !== null) return
    const ended = new Promise((resolve) => running?.once('exit', resolve))
    running.kill('SIGKILL')
    await ended
  }
  test.after(kill)
  const find = async (words: RegExp): Promise<string> => {
    for (;;) {
      const found = words.exec(printed)?.[1]
      if (found !== undefined) return found
      await new Promise((resolve) => running?.stdout?.once('data', resolve))
    }
  }
  return {
    kill,
    find,
    async start() {
      printed = ''
      running = spawn(process.execPath, [program, '--folder', folder], {
        stdio: ['ignore', 'pipe', 'inherit'],
      })
      running.stdout?.on('data', (text) => {
        printed += text
      })
      return find(/runs at (\S+)\. /)
    },
    run: (...words: string[]) =>
      execFileSync(process.execPath, [program, '--folder', folder, ...words], {
        encoding: 'utf8',
        stdio: 'pipe',
      }),
  }
}

test('a server killed right after it took a code goes on where it was, and its commands work beside it', async (t) => {
  const folder = mkdtempSync(join(tmpdir(), 'server-'))
  writeFileSync(join(folder, 'settings.json'), JSON.stringify({ address: `127.0.0.1:${await portToKeep()}` }))
  const server = terminal(t, folder)
  const way = await lossyWay(t, await server.start())
  const person = await accountPerson(t, way.address)
  await person.start('register')
  await person.typeEmail('ann@example.com')
  const code = await server.find(/Code for ann@example\.com: (\d{6})/)
  way.lose(1, server.kill)
  assert.equal(await refusalOf(person.typeCode(code)), 'network')
  await server.start()
  const done = await person.typeCode(code)
  assert.equal(done.auth?.profile.accountId, 1)

  assert.throws(() => server.run(), /Something runs at 127\.0\.0\.1:\d+ already/)
  assert.match(server.run('accounts'), /^1 {2}ann@example\.com {2}since .* signed in: 1\n$/)
  const copy = join(folder, 'copy')
  server.run('backup', copy)
  const noCopies = { empty: '', text: 'no database', cut: readFileSync(copy).subarray(0, 9000) }
  for (const [name, content] of Object.entries(noCopies)) {
    writeFileSync(join(folder, name), content)
    assert.throws(() => server.run('restore', join(folder, name)), /is no whole copy/)
  }
  assert.match(server.run('accounts'), /ann@example\.com/)
  server.run('remove', 'ann@example.com')
  assert.equal(server.run('accounts'), 'Nobody yet.\n')
  server.run('restore', copy)
  assert.match(server.run('accounts'), /ann@example\.com/)
})

test('a server killed while it swaps frames has all of the old ones afterwards, or all of the new', async (t) => {
  const folder = mkdtempSync(join(tmpdir(), 'server-'))
  writeFileSync(join(folder, 'settings.json'), JSON.stringify({ address: `127.0.0.1:${await portToKeep()}` }))
  const server = terminal(t, folder)
  const person = await accountPerson(t, await server.start())
  await person.start('register')
  await person.typeEmail('ann@example.com')
  await person.typeCode(await server.find(/Code for ann@example\.com: (\d{6})/))
  const { vault, cloud } = person.core.sync
  await vault.setUp('1', '271828')

  const framesOf = (round: number) => Array.from({ length: 20 }, () => randomBytes(100_000).fill(round, 0, 1))
  const begunAt = performance.now()
  await cloud.push('history', (await cloud.pull('history', undefined)).readUpTo, framesOf(0))
  const tookMs = performance.now() - begunAt
  for (let round = 1; round <= 6; round++) {
    const { readUpTo } = await cloud.pull('history', undefined)
    const portion = { knownAt: readUpTo.place, isLast: true }
    const swapped = cloud.replace('history', readUpTo, framesOf(round), portion).catch(() => {})
    await new Promise((resolve) => setTimeout(resolve, (tookMs * round) / 5))
    await server.kill()
    await swapped
    await server.start()
    const { frames } = await cloud.pull('history', undefined)
    const rounds = new Set(frames.map(({ content }) => content[0]))
    assert.deepEqual([frames.length, rounds.size], [20, 1])
  }

  const copy = join(folder, 'copy')
  assert.match(server.run('backup', copy), /pin\.key/)
  assert.match(server.run('clear-sync', 'ann@example.com'), /sets a new PIN/)
  assert.equal(await vault.read(), undefined)
  rmSync(join(folder, 'pin.key'))
  assert.match(server.run('restore', copy), /One account has a sync PIN that opens nothing/)
})
