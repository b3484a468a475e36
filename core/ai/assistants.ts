/** All assistants. One that isn't imported here isn't there. */
import './adaptation/page_adapter.ts'
import './agent/pages_assistant.ts'
import './assistant/assistant.ts'
import './translation/translator.ts'
