import assert from 'node:assert/strict'
import { chmodSync, existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { test } from 'node:test'
import { intent } from '../protocol/host_channels.ts'
import { FromHostMessage, ToHost, ToHostMessage } from '../protocol/transport.ts'
import { ByteReader, encode } from '../protocol/wire/wire.ts'
import { Channels } from './channels.ts'
import { serveDefaultBrowser } from './default_browser.ts'

const isLinux = process.platform === 'linux'

test('the desktop’s own page opens, on which this browser can then be chosen', {
  skip: !isLinux,
}, async (context) => {
  const folder = mkdtempSync(join(tmpdir(), 'vexlan-desktop-'))
  const { PATH, XDG_DATA_HOME, XDG_CURRENT_DESKTOP } = process.env
  context.after(() => {
    Object.assign(process.env, { PATH, XDG_DATA_HOME, XDG_CURRENT_DESKTOP })
    rmSync(folder, { recursive: true })
  })
  const program = join(folder, 'xfce4-mime-settings')
  writeFileSync(program, `#!/bin/sh\ntouch ${folder}/opened\n`)
  chmodSync(program, 0o755)
  Object.assign(process.env, { PATH: `${folder}:${PATH}`, XDG_DATA_HOME: folder })

  const open = () => {
    const { promise, resolve } = Promise.withResolvers<string | undefined>()
    const hear = (base64: string) =>
      resolve(FromHostMessage.read(new ByteReader(Uint8Array.fromBase64(base64)))[0]?.tag)
    const channels = new Channels(hear, () => '')
    serveDefaultBrowser(channels, '/home/ann/100% "mine"')
    const { channel, name: method } = intent.openDefaultBrowserSettings
    const call = ToHost.of.call({ port: 1, channel, method, argument: new Uint8Array() })
    channels.receive(encode(ToHostMessage, [call]).toBase64())
    return promise
  }
  process.env.XDG_CURRENT_DESKTOP = 'nothing known'
  assert.equal(await open(), 'failure')
  process.env.XDG_CURRENT_DESKTOP = 'XFCE'
  assert.equal(await open(), 'answer')
  assert.ok(existsSync(join(folder, 'opened')))
  const entry = readFileSync(join(folder, 'applications/vexlan.desktop'), 'utf8')
  assert.match(entry, /"--profile" "\/home\/ann\/100%% \\\\"mine\\\\"" %U$/m)
})
