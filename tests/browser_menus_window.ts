import '../app/main.tsx'
import { Globe } from 'lucide-react'
import { mainMenu } from '../app/browser/chrome/menus/main_menu.ts'
import { pageMenu } from '../app/browser/chrome/menus/page_menu.ts'

/** The browser with a feature that adds an entry to each menu. */
mainMenu.add('learning', () => ({ title: 'Added to the browser', icon: Globe }))
pageMenu.add('learning', () => ({ title: 'Added to the page', icon: Globe }))
