/** All assistants. One that isn't imported here isn't there. */
import './assistant/assistant.ts'
