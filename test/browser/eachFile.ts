import { afterAll, afterEach } from 'vitest'
import { closeBrowser, endPages } from './support'

/** Files share the support's module, which is loaded once: what each of them ends with stands here. */

afterEach(endPages)
afterAll(closeBrowser)
