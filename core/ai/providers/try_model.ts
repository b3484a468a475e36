import { askProvider, type ProviderConnection } from './provider_request.ts'

const question = 'Say OK.'
const wordLimit = 16

/** Asks a model for one word, and fails when it has none. */
export async function tryModel(connection: ProviderConnection, model: string): Promise<void> {
  const messages = [{ role: 'user', content: question }]
  switch (connection.protocol) {
    case 'openAiResponses':
      await askProvider(connection, 'responses', {
        model,
        input: question,
        max_output_tokens: wordLimit,
        store: false,
      })
      return
    case 'openAiCompatible':
      await askProvider(connection, 'chat/completions', { model, messages, max_tokens: wordLimit })
      return
    case 'anthropicMessages':
      await askProvider(connection, 'messages', { model, messages, max_tokens: wordLimit })
      return
    case 'geminiGenerateContent':
      await askProvider(connection, `models/${encodeURIComponent(model)}:generateContent`, {
        contents: [{ role: 'user', parts: [{ text: question }] }],
      })
  }
}
