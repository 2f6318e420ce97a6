import type { Plugin } from 'vite'
import { sourceText } from './sourceText.ts'

const sheet = 'imports/styles/framework.scss'

/** Removes rules of the style framework from the build if no screen names their classes. */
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

/** Returns a test for selectors. A class name that is composed at run time counts for all that begin like it. */
function selectorTest(sources: string): (selector: string) => boolean {
  const words = new Set(sources.match(/[\w-]+/g))
  const beginnings = [...new Set(sources.match(/(?<![\w-])[\w-]+-(?=\$\{)/g))]
  const isNamed = (name: string) => words.has(name) || beginnings.some((beginning) => name.startsWith(beginning))
  // Names in brackets, as in :not(…), do not count.
  return (selector) => (selector.replace(/\(.*\)|\[.*\]/g, '').match(/(?<=\.)[a-z][\w-]*/g) ?? []).every(isNamed)
}
