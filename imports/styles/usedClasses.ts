import type { Plugin } from 'vite'
import { sourceText } from './sourceText.ts'

const sheet = 'imports/styles/framework.scss'

/** Leaves those rules of the style framework out of the built page whose classes no screen names. */
export const usedClasses = (): Plugin => ({
  name: 'used-classes',
  apply: 'build',
  config: () => ({
    css: {
      postcss: {
        plugins: [{
          postcssPlugin: 'used-classes',
          async OnceExit(root) {
            if (!root.source?.input.file?.endsWith(sheet)) return
            const canMatch = selectorTest(await sourceText())
            root.walkRules((rule) => {
              const kept = rule.selectors.filter(canMatch)
              if (kept.length) rule.selectors = kept
              else rule.remove()
            })
          },
        }],
      },
    },
  }),
})

/** A name that is put together when it is shown counts for all that begin alike. */
function selectorTest(sources: string): (selector: string) => boolean {
  const words = new Set(sources.match(/[\w-]+/g))
  const beginnings = [...new Set(sources.match(/(?<![\w-])[\w-]+-(?=\$\{)/g))]
  const isNamed = (name: string) => words.has(name) || beginnings.some((beginning) => name.startsWith(beginning))
  // What stands in brackets, as in :not(…), need not be there.
  return (selector) => (selector.replace(/\(.*\)|\[.*\]/g, '').match(/(?<=\.)[a-z][\w-]*/g) ?? []).every(isNamed)
}
