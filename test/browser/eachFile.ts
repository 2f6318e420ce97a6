import { afterAll, afterEach } from 'vitest'
import { closeBrowser, endPages } from './support'

/** Cleans up after each test and each file. Not in `support.ts`, which is loaded only once for all files. */

afterEach(endPages)
afterAll(closeBrowser)
