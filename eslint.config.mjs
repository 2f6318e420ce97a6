// The code style, which `npm run format` applies. Line breaks stay as their author made them, so that a table keeps one
// row a line. A line that is too long is reported, and broken by hand. Rules about what code does are in
// `.oxlintrc.json`.
import stylistic from '@stylistic/eslint-plugin'
import typescript from '@typescript-eslint/parser'
import importOrder from 'eslint-plugin-simple-import-sort'
import vue from 'eslint-plugin-vue'
import vueParser from 'vue-eslint-parser'
import korvana from './scripts/nesting.mjs'

const house = stylistic.configs.customize({ arrowParens: true, braceStyle: '1tbs', jsx: false })
const length = { code: 120, ignoreRegExpLiterals: true }

export default [
  { ignores: ['build', 'data'] },
  {
    files: ['**/*.{ts,mjs,vue}'],
    languageOptions: { parser: typescript },
    linterOptions: { noInlineConfig: true },
    plugins: { ...house.plugins, order: importOrder },
    rules: {
      ...house.rules,
      '@stylistic/max-len': ['error', length],
      '@stylistic/member-delimiter-style': ['error', { multiline: { delimiter: 'none' } }],
      '@stylistic/operator-linebreak': ['error', 'before', { overrides: { '=': 'after' } }],
      '@stylistic/quote-props': ['error', 'consistent-as-needed'],
      '@stylistic/quotes': ['error', 'single', { avoidEscape: true, allowTemplateLiterals: 'avoidEscape' }],
      '@stylistic/list-style': 'off',
      '@stylistic/max-statements-per-line': 'off',
      '@stylistic/multiline-ternary': 'off',
      '@stylistic/no-mixed-operators': 'off',
      // The order of imports: packages, the project's own (`@/`), neighbouring files. Side-effect imports keep their
      // order.
      'order/imports': ['error', { groups: [['^\\u0000', '^node:', '^@?\\w', '^@/', '^\\.']] }],
    },
  },
  {
    files: ['**/*.vue'],
    languageOptions: { parser: vueParser, parserOptions: { parser: typescript } },
    plugins: { vue, korvana },
    rules: {
      'korvana/nesting': 'error',
      'vue/block-order': ['error', { order: ['script', 'template', 'style'] }],
      'vue/html-closing-bracket-newline': 'error',
      'vue/html-closing-bracket-spacing': 'error',
      'vue/html-indent': 'error',
      'vue/html-quotes': 'error',
      'vue/mustache-interpolation-spacing': 'error',
      'vue/no-multi-spaces': 'error',
      'vue/padding-line-between-blocks': 'error',
    },
  },
]
