// Two lint rules: `arrows` checks which folder may import which, and `marks` where shared code gets times and ids from.
import { statSync } from 'node:fs'
import { join, posix, relative } from 'node:path'
import { root } from './prepare.mjs'

/** The layers, from the lowest: each imports from itself and from those before it. */
const shared = [/^collections\//, /^both\/platform\//, /^both\//]
const sides = {
  // The table of routes is plain data, which the server needs to serve the page.
  server: [...shared, /^imports\/startup\/client\/routes$/, /^server\/platform\//, /^server\/(?!demo\/)\w+\//, /^server\//],
  page: [
    ...shared,
    /^(client\/(platform|modules)|localize)\//,
    /^(imports\/(?!templates)|client\/activeroute)/,
    /^client\/korvanaViews\/common\//,
    /^imports\/templates\//,
    /^client\/korvanaViews\//,
    /^client\//,
  ],
}

const onServer = /^server\/(?!platform\/|demo\/)(\w+)\//
/** An area has a folder for each of its audiences, or one directly under loggedIn/ when all share its screens. */
const onPage = /^client\/korvanaViews\/(?:exposed|loggedIn(?:\/(?:client|professional|collaborator))?)\/(\w+)\//
const areaOf = (path) => (onServer.exec(path) ?? onPage.exec(path))?.[1]

/** Returns what is wrong with an import between two paths of the project, if anything. */
function objection(from, to, isType) {
  if (!/^(collections|both|server|client|imports)\//.test(from)) return undefined
  const isPage = /^(client|imports)\//.test(from)
  if (isPage && to.startsWith('server/')) return isType ? undefined : 'The page takes only types from the server.'

  const layerOf = (path) => sides[isPage ? 'page' : 'server'].findIndex((layer) => layer.test(path))
  if (layerOf(to) < 0 || layerOf(to) > layerOf(from)) return `This arrow points the wrong way: ${to}`

  const isOfAnother = areaOf(from) && areaOf(to) && areaOf(from) !== areaOf(to)
  if (isOfAnother && !to.includes('/shared/')) return `Other areas reach ${areaOf(to)} through its folder shared/.`
  return undefined
}

const pathOf = ({ filename }) => relative(root, filename).replaceAll('\\', '/')

function arrows(context) {
  const from = pathOf(context)
  function check(node) {
    const name = node.source?.value
    if (typeof name !== 'string' || !/^(@\/|\.)/.test(name)) return
    const path = name.startsWith('@/') ? name.slice(2) : posix.join(posix.dirname(from), name)
    // An import of a folder means its index file.
    const to = statSync(join(root, path), { throwIfNoEntry: false })?.isDirectory() ? `${path}/index` : path
    const message = objection(from, to, (node.importKind ?? node.exportKind) === 'type')
    if (message) context.report({ node, message })
  }
  const kinds = ['ImportDeclaration', 'ImportExpression', 'ExportNamedDeclaration', 'ExportAllDeclaration']
  return Object.fromEntries(kinds.map((kind) => [kind, check]))
}

const ownClock = 'Page and server each have their own clock: take the time and new ids from the context of the call.'

/** Forbids clocks and random ids in `both/`: a call has to give the same result on the page and on the server. */
function marks(context) {
  if (!pathOf(context).startsWith('both/')) return {}
  const report = (node) => context.report({ node, message: ownClock })
  return {
    ImportSpecifier: (node) => node.imported.name === 'now' && report(node),
    NewExpression: (node) => node.callee.name === 'Date' && !node.arguments.length && report(node),
    MemberExpression: ({ object, property }) =>
      /^(Date\.now|Math\.random|crypto\.\w+)$/.test(`${object.name}.${property.name}`) && report(property),
  }
}

export default { meta: { name: 'korvana' }, rules: { arrows: { create: arrows }, marks: { create: marks } } }
