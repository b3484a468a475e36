import assert from 'node:assert/strict'
import { test } from 'node:test'
import { parseInAppViewRequest } from './in_app_view.ts'

const least = { url: 'https://site.example/', showTitle: true, menuItems: [] }

test('a request without an address of the web, its title or its menu is refused with the reason', () => {
  const refused = [
    [{ ...least, url: undefined }, /"url"/],
    [{ ...least, url: 'file:///etc/passwd' }, /no web page/],
    [{ ...least, showTitle: 1 }, /"showTitle"/],
    [{ ...least, menuItems: [{ id: 'a', label: 'x' }] }, /"menuItems"/],
    [null, /"url"/],
  ] as const
  for (const [request, reason] of refused) assert.throws(() => parseInAppViewRequest(request), reason)
  const look = { colorScheme: 2, lightToolbarColor: 0xffff0000, closeIcon: 'AAAA' }
  assert.deepEqual(parseInAppViewRequest({ ...least, ...look }), {
    ...least,
    ...look,
    darkToolbarColor: undefined,
  })
})
