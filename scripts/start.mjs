// Starts Korvana, or another program of its server such as "demo", on a machine that may have only Node.js yet.
// Even a far too old Node.js has to parse this file, to print the message: no `await` and no `import` statement.
if (process.features.require_module) {
  void import('./startKorvana.mjs')
} else {
  const own = process.versions.node
  console.error(`Korvana necesita Node.js 20.19, o 22.12 o posterior; esta es la versión ${own}.`)
  process.exitCode = 1
}
