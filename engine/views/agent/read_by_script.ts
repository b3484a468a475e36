import { Script } from 'node:vm'
import type { Protocol } from 'puppeteer-core'
import { cutText } from '../../../protocol/page_lengths.ts'
import type { LiveView } from '../live_view.ts'

const worldName = 'vexlanReader'
const tellName = 'vexlanTold'
const limitMs = 1000
const longestAnswer = 20_000

/** Of an array or a text that a single call of the engine goes through. */
const mostParts = 1_000_000

/**
 * What the person has stored with the site is none of the page's text. And the time limit ends scripts, but no call of
 * the engine's own: one with an enormous array would hold the page up for as long as it takes.
 */
const prepareWorld = `(() => {
  const hide = (holder, name) => {
    if (holder && name in holder) Object.defineProperty(holder, name, { value: undefined })
  }
  hide(Document.prototype, 'cookie')
  for (const name of ['localStorage', 'sessionStorage', 'indexedDB', 'caches', 'cookieStore']) hide(globalThis, name)
  for (const name of ['storage', 'credentials', 'clipboard']) hide(Navigator.prototype, name)
  const { apply, ownKeys, getOwnPropertyDescriptor, getPrototypeOf } = Reflect
  const check = (size) => {
    if (size > ${mostParts}) throw new RangeError('more than ${mostParts} parts')
  }
  // Without any method of an array: these are being replaced.
  const limit = (holder, takesSizes) => {
    const names = ownKeys(holder)
    for (let index = 0; index < names.length; index++) {
      const name = names[index]
      const { value, writable } = getOwnPropertyDescriptor(holder, name)
      if (typeof value !== 'function' || !writable || name === 'constructor') continue
      const limited = function (...given) {
        check(this?.length)
        for (let place = 0; place < given.length; place++)
          check(takesSizes && typeof given[place] === 'number' ? given[place] : given[place]?.length)
        return apply(value, this, given)
      }
      Object.defineProperty(holder, name, { value: limited })
    }
  }
  const TypedArray = getPrototypeOf(Uint8Array)
  limit(String.prototype, true)
  limit(TypedArray.prototype)
  limit(TypedArray)
  limit(Array)
  limit(Array.prototype)
  const { stringify } = JSON
  // A text that is put together of itself costs nothing until it is written out.
  const checked = (_, value) => {
    if (typeof value === 'string') check(value.length)
    return typeof value === 'bigint' ? String(value) : value
  }
  JSON.stringify = (value, change, space) => stringify(value, change ?? checked, space)
  const told = (read) => {
    const value = read()
    const text = typeof value === 'string' ? value : (stringify(value, checked) ?? String(value))
    return text.length > ${longestAnswer} ? text.slice(0, ${longestAnswer}) : text
  }
  Object.defineProperty(globalThis, '${tellName}', { value: told })
})()`

/**
 * Evaluates an expression that can only read, in a world of its own. Frames of the page's own site can be reached from
 * there, so they have the same world.
 */
export async function readByScript({ frames, session, targetId }: LiveView, code: string): Promise<string> {
  const worldOf = async (frameId: string): Promise<number> => {
    const { executionContextId: contextId } = await session.send('Page.createIsolatedWorld', {
      frameId,
      worldName,
    })
    await session.send('Runtime.evaluate', { expression: prepareWorld, contextId })
    return contextId
  }
  const inner = frames.ids().filter((id) => id !== targetId && frames.get(id)?.session === session)
  const [contextId] = await Promise.all([worldOf(targetId), ...inner.map(worldOf)])
  const options = { expression: `${tellName}(() => {${withReturn(code)}\n})`, contextId, timeout: limitMs }
  const { result, exceptionDetails } = await session
    .send('Runtime.evaluate', { ...options, throwOnSideEffect: true, returnByValue: true })
    .catch((error: Error) => {
      throw /terminated/.test(error.message) ? new Error('it took too long') : error
    })
  if (exceptionDetails) throw new Error(whatFailed(exceptionDetails))
  return cutText(String(result.value), longestAnswer)
}

const mostStatements = 100

/** As the body of a function that gives what the last expression does: only there can an enormous text be cut. */
function withReturn(code: string): string {
  const text = code.replace(/[\s;]+$/, '')
  const ends = [...text.matchAll(/[;\n}]/g)].map(({ index }) => index)
  for (const end of [-1, ...ends.slice(-mostStatements).toReversed()]) {
    const [before, last] = [text.slice(0, end + 1), text.slice(end + 1)]
    if (last.trim() !== '' && isExpression(last) && isScript(before)) return `${before}\nreturn (${last}\n)`
  }
  return code
}

/** What closes one kind of bracket too many does not fit between the others. */
const isExpression = (text: string) => isScript(`(${text}\n)`) && isScript(`[${text}\n]`)

function isScript(text: string): boolean {
  try {
    return new Script(text) !== undefined
  } catch {
    return false
  }
}

function whatFailed({ exception, text }: Protocol.Runtime.ExceptionDetails): string {
  const reason = exception?.description?.split('\n')[0] ?? text
  return /side-effect/.test(reason) ? `it would change the page, and may only read it (${reason})` : reason
}
