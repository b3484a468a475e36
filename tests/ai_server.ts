import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { setTimeout as pause } from 'node:timers/promises'
import type { TestEnd } from './test_end.ts'

/** What a model says next, in this order. */
export interface ScriptedReply {
  readonly reasoning?: string
  /** By the provider itself. */
  readonly search?: { readonly query: string; readonly url: string; readonly title: string }
  /** In pieces, as they are to arrive. */
  readonly text?: readonly string[]
  readonly toolCall?: { readonly name: string; readonly input: object }
  /** Between two pieces; at once without it. */
  readonly everyMs?: number
  /** Hears of each piece just before it leaves. */
  readonly onPiece?: (piece: string) => void
  /** Its end waits for this. */
  readonly until?: Promise<unknown>
  /** The connection ends without the end of the answer. */
  readonly breaksOff?: boolean
}

interface AiRequest {
  readonly path: string
  readonly headers: IncomingMessage['headers']
  readonly body: Record<string, unknown> | undefined
}

interface Refusal {
  readonly status: number
  readonly headers?: Record<string, string>
  readonly message?: string
}
type Failure = number | 'silence' | Refusal

interface AiServerState {
  needsKey: boolean
  hasModelList: boolean
  isListPublic: boolean
  models: readonly string[]
  /** Answers what nobody has scripted beforehand. */
  model?: (body: Readonly<Record<string, unknown>>) => Promise<ScriptedReply>
}

type Piece = readonly [event: string | undefined, data: unknown]

export const testKey = 'test-key-0123456789'
export const testModels = ['gpt-5', 'small-model', 'text-embedding-3-large']

/** A provider for tests. It speaks all four protocols, wants `testKey`, and fails when it is told to. */
export async function startAiServer(t: TestEnd) {
  const requests: AiRequest[] = []
  const replies: ScriptedReply[] = []
  const failures: Failure[] = []
  const closed: AiRequest[] = []
  const state: AiServerState = {
    needsKey: true,
    hasModelList: true,
    isListPublic: false,
    models: testModels,
  }
  const server = createServer(async (incoming, response) => {
    const chunks: Buffer[] = []
    for await (const chunk of incoming) chunks.push(chunk as Buffer)
    const text = Buffer.concat(chunks).toString()
    const path = incoming.url ?? '/'
    const request = { path, headers: incoming.headers, body: text ? JSON.parse(text) : undefined }
    requests.push(request)
    response.on('close', () => response.writableFinished || closed.push(request))
    const failure = failures.shift()
    if (failure === 'silence') return
    if (failure !== undefined) {
      return typeof failure === 'number' ? fail(response, failure) : fail(response, failure.status, failure)
    }
    const { authorization = '', 'x-api-key': anthropicKey, 'x-goog-api-key': googleKey } = incoming.headers
    const key = anthropicKey ?? googleKey ?? authorization.replace(/^Bearer /, '')
    const isOpen = !state.needsKey || (incoming.method === 'GET' && state.isListPublic)
    if (!isOpen && key !== testKey) return fail(response, 401, { message: `incorrect key: ${key}` })
    if (incoming.method === 'GET')
      return state.hasModelList ? listModels(path, state.models, response) : fail(response, 404)
    await answer(
      path,
      replies.shift() ?? (await state.model?.(request.body ?? {})) ?? { text: ['OK'] },
      request.body?.stream !== true && !path.includes('stream'),
      response,
    )
  })
  server.listen(0, '127.0.0.1')
  await new Promise((resolve) => server.once('listening', resolve))
  t.after(() => {
    server.closeAllConnections()
    server.close()
  })
  const { port } = server.address() as AddressInfo
  return { url: `http://127.0.0.1:${port}/v1`, port, requests, replies, failures, closed, state }
}

function fail(
  response: ServerResponse,
  status: number,
  { headers = {}, message = `refused with ${status}` }: Partial<Refusal> = {},
): void {
  response.writeHead(status, { 'content-type': 'application/json', ...headers })
  response.end(
    JSON.stringify({ type: 'error', error: { type: 'error', message, code: status, status: 'ERROR' } }),
  )
}

/** Three to a page where there are pages. */
function listModels(path: string, models: readonly string[], response: ServerResponse): void {
  const { searchParams } = new URL(path, 'http://server')
  const after = searchParams.get('after_id') ?? searchParams.get('pageToken')
  const from = after ? models.indexOf(after) + 1 : 0
  const page = models.slice(from, from + 3)
  const last = from + 3 < models.length ? page.at(-1) : undefined
  response.writeHead(200, { 'content-type': 'application/json' })
  if (searchParams.has('limit')) {
    const data = page.map((id) => ({
      type: 'model',
      id,
      display_name: `Model ${id}`,
      created_at: '2026-01-01T00:00:00Z',
    }))
    return void response.end(
      JSON.stringify({ data, has_more: last !== undefined, last_id: page.at(-1) ?? null }),
    )
  }
  if (searchParams.has('pageSize')) {
    const found = page.map((id) => ({
      name: `models/${id}`,
      displayName: `Model ${id}`,
      inputTokenLimit: 1000,
      supportedGenerationMethods: [id.includes('embedding') ? 'embedContent' : 'generateContent'],
    }))
    return void response.end(JSON.stringify({ models: found, ...(last && { nextPageToken: last }) }))
  }
  const data = models.map((id) => ({ id, object: 'model', created: 1, owned_by: 'maker' }))
  response.end(JSON.stringify({ object: 'list', data }))
}

async function answer(
  path: string,
  reply: ScriptedReply,
  isWhole: boolean,
  response: ServerResponse,
): Promise<void> {
  const pieces = path.includes('/responses')
    ? openResponses(reply)
    : path.includes('/chat/completions')
      ? chatCompletions(reply)
      : path.includes('/messages')
        ? anthropicMessages(reply)
        : geminiContent(reply)
  if (isWhole) {
    response.writeHead(200, { 'content-type': 'application/json' })
    response.end(JSON.stringify({ text: reply.text?.join('') ?? '' }))
    return
  }
  response.writeHead(200, { 'content-type': 'text/event-stream' })
  const sent = reply.breaksOff ? pieces.slice(0, -2) : pieces
  for (const [event, data] of sent) {
    // Nobody hears the rest.
    if (response.destroyed) return
    if (data === sent.at(-1)?.[1]) await reply.until
    const piece = typeof data === 'string' ? data : JSON.stringify(data)
    reply.onPiece?.(piece)
    response.write(`${event ? `event: ${event}\n` : ''}data: ${piece}\n\n`)
    // Each in a packet of its own, as they come from afar.
    await (reply.everyMs ? pause(reply.everyMs) : new Promise((resolve) => setImmediate(resolve)))
  }
  if (reply.breaksOff) response.destroy()
  else response.end()
}

function openResponses({ reasoning, search, text = [], toolCall }: ScriptedReply): Piece[] {
  let sequence_number = 0
  const piece = (type: string, rest: object): Piece => [
    type,
    { type, sequence_number: sequence_number++, ...rest },
  ]
  const usage = {
    input_tokens: 10,
    input_tokens_details: { cached_tokens: 0 },
    output_tokens: 5,
    output_tokens_details: { reasoning_tokens: 0 },
    total_tokens: 15,
  }
  const base = {
    id: 'resp_1',
    object: 'response',
    created_at: 1,
    model: 'gpt-5',
    status: 'in_progress',
    output: [],
  }
  const pieces = [piece('response.created', { response: base })]
  let output_index = 0
  const item = (added: object, done: object, between: readonly Piece[]) => {
    pieces.push(piece('response.output_item.added', { output_index, item: added }), ...between)
    pieces.push(piece('response.output_item.done', { output_index: output_index++, item: done }))
  }
  if (reasoning) {
    const plain = { type: 'reasoning', id: 'rs_1', summary: [], encrypted_content: 'sealed' }
    item(plain, { ...plain, summary: [{ type: 'summary_text', text: reasoning }] }, [
      piece('response.reasoning_summary_part.added', {
        item_id: 'rs_1',
        output_index,
        summary_index: 0,
        part: { type: 'summary_text', text: '' },
      }),
      piece('response.reasoning_summary_text.delta', {
        item_id: 'rs_1',
        output_index,
        summary_index: 0,
        delta: reasoning,
      }),
      piece('response.reasoning_summary_part.done', {
        item_id: 'rs_1',
        output_index,
        summary_index: 0,
        part: { type: 'summary_text', text: reasoning },
      }),
    ])
  }
  if (search) {
    const call = { type: 'web_search_call', id: 'ws_1', status: 'completed' }
    const action = { type: 'search', query: search.query, sources: [{ type: 'url', url: search.url }] }
    item(call, { ...call, action }, [])
  }
  if (text.length > 0) {
    const message = {
      type: 'message',
      id: 'msg_1',
      role: 'assistant',
      status: 'completed',
      content: [] as object[],
    }
    const whole = { type: 'output_text', text: text.join(''), annotations: [], logprobs: [] }
    item(message, { ...message, content: [whole] }, [
      ...text.map((delta) =>
        piece('response.output_text.delta', {
          item_id: 'msg_1',
          output_index,
          content_index: 0,
          delta,
          logprobs: [],
        }),
      ),
    ])
  }
  if (toolCall) {
    const call = {
      type: 'function_call',
      id: 'fc_1',
      call_id: 'call_1',
      name: toolCall.name,
      status: 'completed',
    }
    const input = JSON.stringify(toolCall.input)
    item({ ...call, arguments: '' }, { ...call, arguments: input }, [
      piece('response.function_call_arguments.delta', { item_id: 'fc_1', output_index, delta: input }),
      piece('response.function_call_arguments.done', { item_id: 'fc_1', output_index, arguments: input }),
    ])
  }
  pieces.push(piece('response.completed', { response: { ...base, status: 'completed', usage } }))
  return pieces
}

function chatCompletions({ reasoning, text = [], toolCall }: ScriptedReply): Piece[] {
  const chunk = (delta: object, finish_reason: string | null = null): Piece => [
    undefined,
    {
      id: 'chat_1',
      object: 'chat.completion.chunk',
      created: 1,
      model: 'small-model',
      choices: [{ index: 0, delta, finish_reason, logprobs: null }],
    },
  ]
  const usage = { prompt_tokens: 10, completion_tokens: 5, total_tokens: 15 }
  const call = toolCall && {
    index: 0,
    id: 'call_1',
    type: 'function',
    function: { name: toolCall.name, arguments: JSON.stringify(toolCall.input) },
  }
  return [
    chunk({ role: 'assistant', content: '' }),
    ...(reasoning ? [chunk({ reasoning_content: reasoning })] : []),
    ...text.map((content) => chunk({ content })),
    ...(call ? [chunk({ tool_calls: [call] })] : []),
    chunk({}, call ? 'tool_calls' : 'stop'),
    [
      undefined,
      { id: 'chat_1', object: 'chat.completion.chunk', created: 1, model: 'small-model', choices: [], usage },
    ],
    [undefined, '[DONE]'],
  ]
}

function anthropicMessages({ reasoning, search, text = [], toolCall }: ScriptedReply): Piece[] {
  const piece = (type: string, rest: object): Piece => [type, { type, ...rest }]
  const usage = { input_tokens: 10, output_tokens: 5 }
  const message = {
    id: 'msg_1',
    type: 'message',
    role: 'assistant',
    model: 'small-model',
    content: [],
    stop_reason: null,
    stop_sequence: null,
    usage,
  }
  const pieces = [piece('message_start', { message })]
  let index = 0
  const block = (content_block: object, deltas: readonly object[]) => {
    pieces.push(piece('content_block_start', { index, content_block }))
    for (const delta of deltas) pieces.push(piece('content_block_delta', { index, delta }))
    pieces.push(piece('content_block_stop', { index: index++ }))
  }
  if (reasoning)
    block({ type: 'thinking', thinking: '', signature: '' }, [
      { type: 'thinking_delta', thinking: reasoning },
      { type: 'signature_delta', signature: 'signed' },
    ])
  if (search) {
    const { query, ...page } = search
    block({ type: 'server_tool_use', id: 'search_1', name: 'web_search', input: {} }, [
      { type: 'input_json_delta', partial_json: JSON.stringify({ query }) },
    ])
    const found = { type: 'web_search_result', ...page, encrypted_content: 'sealed', page_age: null }
    block({ type: 'web_search_tool_result', tool_use_id: 'search_1', content: [found] }, [])
  }
  if (text.length > 0)
    block(
      { type: 'text', text: '' },
      text.map((each) => ({ type: 'text_delta', text: each })),
    )
  if (toolCall)
    block({ type: 'tool_use', id: 'call_1', name: toolCall.name, input: {} }, [
      { type: 'input_json_delta', partial_json: JSON.stringify(toolCall.input) },
    ])
  pieces.push(
    piece('message_delta', {
      delta: { stop_reason: toolCall ? 'tool_use' : 'end_turn', stop_sequence: null },
      usage,
    }),
    piece('message_stop', {}),
  )
  return pieces
}

function geminiContent({ reasoning, search, text = [], toolCall }: ScriptedReply): Piece[] {
  const usageMetadata = { promptTokenCount: 10, candidatesTokenCount: 5, totalTokenCount: 15 }
  const chunk = (parts: readonly object[], finish: object = {}): Piece => [
    undefined,
    {
      candidates: [{ index: 0, content: { role: 'model', parts }, ...finish }],
      usageMetadata,
      modelVersion: 'small-model',
      responseId: 'answer_1',
    },
  ]
  return [
    ...(reasoning ? [chunk([{ text: reasoning, thought: true }])] : []),
    ...text.map((each) => chunk([{ text: each }])),
    ...(toolCall ? [chunk([{ functionCall: { name: toolCall.name, args: toolCall.input } }])] : []),
    chunk([{ text: '' }], {
      finishReason: 'STOP',
      ...(search && {
        groundingMetadata: { groundingChunks: [{ web: { uri: search.url, title: search.title } }] },
      }),
    }),
  ]
}
