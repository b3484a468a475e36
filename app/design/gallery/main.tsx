import '../tokens.css'
import { Provider } from 'jotai'
import { createRoot } from 'react-dom/client'
import { store } from '../../platform/store.ts'
import { BrowserToastHost } from '../overlays/BrowserToastHost.tsx'
import { GlassModalHost } from '../overlays/GlassModalHost.tsx'
import { Gallery } from './Gallery.tsx'
import { changeLook } from './gallery_look.ts'

await changeLook({})
createRoot(document.getElementById('root') as HTMLElement).render(
  <Provider store={store}>
    <BrowserToastHost>
      <GlassModalHost>
        <Gallery section={new URLSearchParams(location.search).get('section')} />
      </GlassModalHost>
    </BrowserToastHost>
  </Provider>,
)
