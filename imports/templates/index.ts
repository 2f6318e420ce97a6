import { addTemplates } from '@/client/platform/templates'

const layouts = addTemplates({
  layoutPages: () => import('./common/layoutPages.vue'),
  layouth: () => import('./common/layouth.vue'),
  layoutProgram: () => import('./common/layoutProgram.vue'),
  layoutLibrary: () => import('./common/layoutLibrary.vue'),
})

declare module '@/client/platform/templates' {
  interface Templates extends Known<typeof layouts> {}
}
