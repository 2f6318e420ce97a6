// A rule of the format check: a nested selector in a scoped style must not lose its parent.
import { compileStyle, parse } from 'vue/compiler-sfc'

/**
 * Matches selectors that have lost their parent. Vue adds its scope attribute after the last name of a selector. A
 * nested `> :first-child` has no name, so the attribute comes first, and matches a descendant of the parent instead. In
 * `> *:first-child`, the `*` counts as a name.
 */
const torn = /(?:^|[{},;])\s*\[data-v-own\]\s*([>+~][^{]*)/gm

function nesting({ report, sourceCode: { text } }) {
  function check({ content, loc, scoped, lang }) {
    // Sass resolves the nesting before Vue adds the attribute.
    if (!scoped || lang) return
    const { code } = compileStyle({ source: content, filename: 'own.vue', id: 'own', scoped })
    for (const [, selector] of code.matchAll(torn)) {
      report({ loc: loc.start, message: `A scoped style tears "${selector.trim()}" from its parent: write "*:…".` })
    }
  }
  return { Program: () => parse(text).descriptor.styles.forEach(check) }
}

export default { rules: { nesting: { create: nesting } } }
