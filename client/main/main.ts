import '@/imports/styles/framework.scss'
import '@/imports/styles/app.scss'
import '@/imports/startup/client/accounts/Accounts'
import '@/client/startup'
import { createApp } from 'vue'
import { tieDialogsTo } from '@/client/platform/dialogs/dialogs'
import { tieServicesTo } from '@/client/platform/outside/documentPolicy'
import { router } from '@/imports/startup/client/router'
import App from './App.vue'

tieDialogsTo(router)
tieServicesTo(router)

// The body itself is the root of the layouts; screens appear once the roles of the user are known.
createApp(App).use(router).mount(document.body.appendChild(document.createElement('div')))

// Icons may come a moment later than the first paint.
void import('@/imports/styles/icons.scss')
