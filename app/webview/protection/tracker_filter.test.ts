import assert from 'node:assert/strict'
import { readFileSync } from 'node:fs'
import { test } from 'node:test'
import { buildTrackerFilters } from '../../../engine/protection/build_tracker_filters.ts'
import { TrackerFilter } from './tracker_filter.ts'

const stored = readFileSync(new URL('./tracker_filters.bin', import.meta.url))

test('the filters that the window loads are made from the lists, for the filter engine installed', () => {
  const isCurrent = Buffer.compare(stored, buildTrackerFilters()) === 0
  assert.ok(isCurrent, 'run node engine/protection/build_tracker_filters.ts')
})

test('trackers are known by what others load from them, never by their own pages', () => {
  const filter = new TrackerFilter(stored)
  const news = 'https://www.news.example/today'
  const video = 'https://www.youtube.com/embed/1'
  const cases: [url: string, type: string, documentUrl: string, pageUrl: string, isTracker: boolean][] = [
    ['https://www.google-analytics.com/analytics.js', 'script', news, news, true],
    ['https://hm.baidu.com/hm.js?1', 'script', news, news, true],
    ['https://googleads.g.doubleclick.net/pagead/id', 'xmlhttprequest', news, news, true],
    ['https://googleads.g.doubleclick.net/pagead/id', 'xmlhttprequest', video, news, true],
    ['https://cdn.example/library.js', 'script', news, news, false],
    ['https://stats.news.example/analytics.js', 'script', news, news, false],
    ['https://stats.news.example/analytics.js', 'script', video, news, false],
    ['https://hm.baidu.com/hm.js?1', 'script', 'https://www.baidu.com/', 'https://www.baidu.com/', false],
    ['http://127.0.0.1:8080/google-analytics.js', 'script', 'http://127.0.0.1/', 'http://127.0.0.1/', false],
  ]
  for (const [url, type, documentUrl, pageUrl, isTracker] of cases)
    assert.equal(filter.isTracker({ url, type, documentUrl, pageUrl }), isTracker, `${url} in ${documentUrl}`)
})
