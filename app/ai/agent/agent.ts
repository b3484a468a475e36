/** What the person sees of assistants that work in tabs, and what they can do about it. */
import './workspace/hold_claimed_pages.ts'
import './pages/agent_pages.ts'
