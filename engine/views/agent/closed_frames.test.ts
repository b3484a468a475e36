import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { LiveFrame, ViewFrames } from '../frames.ts'
import { ClosedFrames } from './closed_frames.ts'

const frames: readonly [page: string, frame: string, isClosed: boolean][] = [
  ['https://8.8.8.8/', 'https://9.9.9.9/map', false],
  ['https://8.8.8.8/', 'about:srcdoc', false],
  ['https://8.8.8.8/', 'http://192.168.0.1/', true],
  ['https://8.8.8.8/', 'http://router.localhost/', true],
  ['http://localhost:3000/', 'http://127.0.0.1:8080/', false],
  ['https://8.8.8.8/', 'https://pay.shop.example/card', true],
  ['https://8.8.8.8/', 'https://8.8.8.8/login', true],
]

test('no assistant looks into frames for signing in or paying, or of this network in a page of the web', async () => {
  const found = frames.map(async ([page, inner]) => {
    const frame = (url: string, parentId?: string) =>
      ({ document: { url }, parentId }) as unknown as LiveFrame
    const all = new Map([
      ['page', frame(page)],
      ['frame', frame(inner, 'page')],
      ['within', frame('about:blank', 'frame')],
    ])
    const closed = new ClosedFrames({
      ids: () => [...all.keys()],
      get: (id: string) => all.get(id),
    } as ViewFrames)
    return [page, inner, await closed.has('within')]
  })
  assert.deepEqual(await Promise.all(found), frames)
})
