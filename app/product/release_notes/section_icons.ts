import {
  BookOpen,
  Code,
  Download,
  Globe,
  type LucideIcon,
  MessageCircle,
  RefreshCw,
  Settings,
} from 'lucide-react'
import type { ReleaseNoteIcon } from './release_notes_json.ts'

/** What stands beside a section of the notes. */
export const sectionIcons: Readonly<Record<ReleaseNoteIcon, LucideIcon>> = {
  sync: RefreshCw,
  chat: MessageCircle,
  scripts: Code,
  reading: BookOpen,
  browser: Globe,
  settings: Settings,
  downloads: Download,
}
