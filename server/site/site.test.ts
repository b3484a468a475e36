import assert from 'node:assert/strict'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { test } from 'node:test'
import { site } from './site.ts'

test('every page is there in both languages, and nothing else is', async (context) => {
  const server = createServer(site({ analytics: 'a.example:81' })).listen(0)
  context.after(() => server.close())
  const origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  const read = async (path: string, language: string) => {
    const answer = await fetch(origin + path, { headers: { 'accept-language': language } })
    const [, lang, title] = /<html lang="(..)">.*<h1>(.*?)<\/h1>/s.exec(await answer.text()) ?? []
    return [answer.status, lang, title].join(' ')
  }
  const cases = [
    ['/legal/privacy-policy.html', 'de, zh-CN;q=0.8, en;q=0.5', '200 zh Vexlan 隐私政策'],
    ['/legal/privacy-policy.html?lang=en', 'zh-CN', '200 en Vexlan Privacy Policy'],
    ['/legal/user-agreement.html', 'fr', '200 en Vexlan User Agreement'],
    ['/legal/user-agreement.html?lang=zh', 'en', '200 zh Vexlan 用户协议'],
    ['/legal/third-party-sharing-list.html', 'zh', '200 zh 第三方信息共享清单'],
    ['/legal/third-party-sharing-list.html', 'en', '200 en Third-Party Information Sharing List'],
    ['/legal/personal-info-collection-list.html', 'zh', '200 zh 个人信息收集清单'],
    ['/legal/personal-info-collection-list.html', 'en', '200 en Personal Information Collection List'],
    ['/en/', 'zh', '200 en Vexlan'],
    ['/', 'zh', '200 zh Vexlan'],
    ['/download/', 'zh', '200 zh 下载 Vexlan'],
    ['/en/download/', 'zh', '200 en Download Vexlan'],
    ['/constructor', 'en', '404  '],
    ['/release-notes.json', 'en', '404  '],
    ['/../site.ts', 'en', '404  '],
  ] as const
  for (const [path, language, expected] of cases) assert.equal(await read(path, language), expected, path)
  for (const name of ['privacy-policy', 'third-party-sharing-list', 'personal-info-collection-list']) {
    for (const [language, words] of Object.entries({ en: /AI provider/, zh: /AI 服务商/ })) {
      const page = await fetch(`${origin}/legal/${name}.html?lang=${language}`)
      assert.match(await page.text(), words, 'it says where questions to the assistant go')
    }
  }
  const policy = await (await fetch(`${origin}/legal/privacy-policy.html?lang=en`)).text()
  assert.match(policy, /<strong>a\.example:81<\/strong> is told of each start/)
})
