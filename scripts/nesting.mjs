// A rule of the format: what scoped styles nest keeps its parent.
import { compileStyle, parse } from 'vue/compiler-sfc'

/**
 * Vue marks a selector at its last name. A nested `> :first-child` has none, so the mark goes before it, and stands for
 * a descendant of the parent: "*" is name enough.
 */
const torn = /(?:^|[{},;])\s*\[data-v-own\]\s*([>+~][^{]*)/gm

function nesting({ report, sourceCode: { text } }) {
  function check({ content, loc, scoped, lang }) {
    // Sass resolves the nesting before.
    if (!scoped || lang) return
    const { code } = compileStyle({ source: content, filename: 'own.vue', id: 'own', scoped })
    for (const [, selector] of code.matchAll(torn)) {
      report({ loc: loc.start, message: `A scoped style tears "${selector.trim()}" from its parent: write "*:…".` })
    }
  }
  return { Program: () => parse(text).descriptor.styles.forEach(check) }
}

export default { rules: { nesting: { create: nesting } } }
