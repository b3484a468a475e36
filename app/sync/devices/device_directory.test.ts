import assert from 'node:assert/strict'
import { test } from 'node:test'
import { deviceTag, displayNameFor } from './device_directory.ts'

test('devices of one name are told apart by a tag, the longer one where the short ones are alike', () => {
  const directory = new Map([
    ['a', 'Laptop'],
    ['b', ' LAPTOP\u0007 '],
    ['c', 'Desk'],
  ])
  assert.equal(displayNameFor(directory, 'c', ' Desk\n'), 'Desk')
  assert.equal(displayNameFor(directory, 'b', ' LAPTOP\u0007 '), `LAPTOP · ${deviceTag('b')}`)
  assert.match(deviceTag('b', 6), new RegExp(`^${deviceTag('b')}[0-9A-HJKMNP-TV-Z]{2}$`))

  const ids = new Map<string, string>()
  for (let number = 0; ; number++) {
    const [id, tag] = [`device ${number}`, deviceTag(`device ${number}`)]
    const twin = ids.get(tag)
    ids.set(tag, id)
    if (twin === undefined) continue
    const twins = new Map([twin, id].map((each) => [each, 'Laptop']))
    assert.equal(displayNameFor(twins, id, 'Laptop'), `Laptop · ${deviceTag(id, 6)}`)
    break
  }
})
