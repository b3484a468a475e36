import { readFile } from 'node:fs/promises'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { listReceivers, type ReceiverHosts } from './receivers.ts'

type Language = 'zh' | 'en'

/** By path, under the names of their files. */
const pages: Readonly<Record<string, string>> = {
  '/': 'index',
  '/download/': 'download',
  '/legal/user-agreement.html': 'legal/user-agreement',
  '/legal/privacy-policy.html': 'legal/privacy-policy',
  '/legal/third-party-sharing-list.html': 'legal/third-party-sharing-list',
  '/legal/personal-info-collection-list.html': 'legal/personal-info-collection-list',
}

const iconPath = '/icon.svg'
const icon = new URL('../../app/assets/icon.svg', import.meta.url)

/** Stands in for the public site: the legal pages, and what can be said without one. */
export function site(receivers: ReceiverHosts) {
  return (request: IncomingMessage, response: ServerResponse) => answer(request, response, receivers)
}

async function answer(
  request: IncomingMessage,
  response: ServerResponse,
  receivers: ReceiverHosts,
): Promise<void> {
  const url = new URL(request.url ?? '/', 'http://site')
  if (url.pathname === iconPath) {
    response.writeHead(200, { 'content-type': 'image/svg+xml' }).end(await readFile(icon))
    return
  }
  const isEnglishPath = url.pathname.startsWith('/en/')
  const path = isEnglishPath ? url.pathname.slice('/en'.length) : url.pathname
  const name = Object.hasOwn(pages, path) ? pages[path] : undefined
  if (request.method !== 'GET' || name === undefined) {
    response.writeHead(404, { 'content-type': 'text/plain' }).end('There is no such page.')
    return
  }
  const asked = isEnglishPath ? 'en' : url.searchParams.get('lang')
  const language = languageOf(asked ?? request.headers['accept-language'] ?? '')
  const content = await readFile(new URL(`pages/${name}.${language}.html`, import.meta.url), 'utf8')
  response.writeHead(200, {
    'content-type': 'text/html; charset=utf-8',
    'content-security-policy': "default-src 'none'; img-src 'self'; style-src 'unsafe-inline'",
    'cache-control': 'no-cache',
    vary: 'accept-language',
  })
  const whole = content.replace('<!-- receivers -->', listReceivers(receivers, language))
  response.end(document(whole, language, path))
}

/** Whichever of ours is named first; English for all others. */
function languageOf(languages: string): Language {
  const named = languages.split(',').map((each) => each.trim().slice(0, 2).toLowerCase())
  return named.find((each): each is Language => each === 'zh' || each === 'en') ?? 'en'
}

function document(content: string, language: Language, path: string): string {
  const title = /<h1>(.*)<\/h1>/.exec(content)?.[1] ?? 'Vexlan'
  const [other, otherName] = language === 'zh' ? ['en', 'English'] : ['zh', '中文']
  return `<!doctype html>
<html lang="${language}">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>${title}</title>
<link rel="icon" href="${iconPath}">
<style>${style}</style>
<main>
<a class="language" lang="${other}" href="${path}?lang=${other}">${otherName}</a>
${content}</main>
`
}

const style = `
:root { color-scheme: light dark; --text: light-dark(#1c1c1e, #f4f3f0); --muted: light-dark(#5f6168, #a4a6af) }
body { margin: 0; background: light-dark(#fff, #171920); color: var(--text); font: 16px/1.65 system-ui, sans-serif }
main { max-width: 680px; margin: auto; padding: 40px 24px 80px; position: relative; overflow-wrap: break-word }
h1 { font-size: 28px; line-height: 1.25; margin: 24px 0 20px }
h2 { font-size: 18px; margin: 32px 0 8px }
p, li, td { color: var(--muted) }
ul { padding-left: 20px }
li { margin: 6px 0 }
a { color: light-dark(#0a66d8, #7ab3ff) }
table { border-collapse: collapse; width: 100%; font-size: 14px }
th, td { text-align: start; vertical-align: top; padding: 10px 12px 10px 0; border-bottom: 1px solid light-dark(#0001, #fff2) }
.language { font-size: 14px }
`
