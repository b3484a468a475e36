import { ownPages } from '../../browser/tabs/OwnPage.tsx'
import { UnknownAddressPage } from './UnknownAddressPage.tsx'

ownPages.add('unknownInternal', UnknownAddressPage)
