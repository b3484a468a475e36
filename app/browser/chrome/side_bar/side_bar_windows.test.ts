import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { WorkspaceWindow } from '../../workspace/workspace.ts'
import { windowsOfSideBar } from './side_bar_windows.ts'

const window = (id: string, name: string | undefined, type: WorkspaceWindow['type'] = 'normal') =>
  ({ id, name, type, settings: { incognito: type === 'private' } }) as WorkspaceWindow

test('every window is listed, private ones only among themselves', () => {
  const windows = [
    window('a', ''),
    window('agents', '', 'agent'),
    window('b', ' '),
    window('c', 'Trips'),
    window('p', 'Private', 'private'),
  ]
  const ids = (isPrivate: boolean) => {
    const { unnamed, groups } = windowsOfSideBar(windows, isPrivate)
    return [unnamed, groups].map((list) => list.map(({ id }) => id).join())
  }
  assert.deepEqual(ids(false), ['a,b', 'agents,c'])
  assert.deepEqual(ids(true), ['p', ''])
})
