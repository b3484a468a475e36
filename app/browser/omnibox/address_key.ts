import { onWindowCommand } from '../pages/window_keys/window_keys.ts'
import { addressEditor } from './address_bar.ts'

onWindowCommand('editAddress', () => addressEditor.placeCaretAtEnd())
