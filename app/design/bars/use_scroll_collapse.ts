import { useEffect, useState } from 'react'
import { ScrollCollapseController } from './scroll_collapse.ts'

/** For a page whose floating bars give way to its scrolling content. */
export function useScrollCollapse(extentPx = 46): ScrollCollapseController {
  const [controller] = useState(() => new ScrollCollapseController(extentPx))
  useEffect(() => () => controller.dispose(), [controller])
  return controller
}
