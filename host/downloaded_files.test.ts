import assert from 'node:assert/strict'
import { existsSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { homedir, tmpdir } from 'node:os'
import { join } from 'node:path'
import { test } from 'node:test'
import { downloadsFolderOf } from './downloaded_files.ts'

test('downloads go where the person looks for them, also on a computer that has no such folder yet', {
  skip: process.platform !== 'linux' && 'the name of the folder is set in a file only there',
}, (t) => {
  const home = mkdtempSync(join(tmpdir(), 'home-'))
  const { HOME, XDG_CONFIG_HOME } = process.env
  t.after(() => {
    Object.assign(process.env, { HOME })
    if (XDG_CONFIG_HOME !== undefined) Object.assign(process.env, { XDG_CONFIG_HOME })
    rmSync(home, { recursive: true })
  })
  process.env.HOME = home
  delete process.env.XDG_CONFIG_HOME
  assert.equal(homedir(), home)
  const settings = join(home, '.config/user-dirs.dirs')
  mkdirSync(join(home, '.config'))
  const profile = { documents: join(home, 'profile/documents') }
  const folder = () => downloadsFolderOf(profile as Parameters<typeof downloadsFolderOf>[0], false)

  writeFileSync(settings, 'XDG_DOWNLOAD_DIR="$HOME/下载"\n')
  assert.equal(folder(), join(home, '下载'))
  assert.ok(existsSync(folder()))
  writeFileSync(settings, 'XDG_DOWNLOAD_DIR="/no disk/downloads"\n')
  assert.equal(folder(), join(home, 'Downloads'))
  assert.ok(existsSync(folder()))
  process.env.HOME = join(home, 'missing')
  assert.equal(folder(), profile.documents)
})
