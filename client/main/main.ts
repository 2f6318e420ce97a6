import '@/imports/styles/framework.scss'
import '@/imports/styles/app.scss'
import '@/imports/templates'
import '@/client/korvanaViews'
import '@/imports/startup/client/accounts/Accounts'
import '@/client/platform/translated'
import '@/client/startup'
import { createApp } from 'vue'
import { keepFocus } from '@/client/platform/dialogs/focus'
import { dropSecondTaps } from '@/client/platform/doubleTap'
import { tieUnsavedTo } from '@/client/platform/drafts/unsaved'
import { tieServicesTo } from '@/client/platform/thirdParties/documentPolicy'
import { router } from '@/imports/startup/client/router'
import App from './App.vue'

dropSecondTaps()
keepFocus()
tieUnsavedTo(router)
tieServicesTo(router)

// Screens appear once the roles of the user are known.
createApp(App).use(router).mount('#app')

// Safari on phones shows a pressed element as such only on a page that listens to touches.
document.addEventListener('touchstart', () => {}, { passive: true })

// Icons may arrive a moment after the first paint.
void import('@/imports/styles/icons.scss')
