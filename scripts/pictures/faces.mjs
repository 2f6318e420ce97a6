// Whom the drawings show: their colours, and the hair, glasses and mood that are theirs.

const shown = (...parts) => Object.fromEntries(parts.map((part) => [part, 'inline']))

const fair = { skin: '#f5cdb0', shade: '#dfa987' }
const warm = { skin: '#eab58f', shade: '#cf9068' }
const tanned = { skin: '#cf9469', shade: '#ad734c' }
const dark = { skin: '#94603f', shade: '#74472c' }

/** The people of the demonstration. */
export const faces = {
  laura: { ...warm, hair: '#5a3322', top: '#0f766e', ground: '#a7ddd3', ...shown('tail', 'parted') },
  diego: { ...tanned, hair: '#241a16', top: '#2b323a', ground: '#c5cfda', ...shown('cropped', 'beard') },
  marta: { ...fair, hair: '#b5673a', top: '#f4845f', ground: '#ffd9b8', ...shown('tail', 'fringe') },
  javier: { ...warm, hair: '#3a2a22', top: '#3d5a80', ground: '#b9d3ea', ...shown('short', 'stubble') },
  carmen: {
    ...fair,
    hair: '#c9c6c2',
    brows: '#8d8781',
    top: '#8e5572',
    ground: '#eccfe0',
    ...shown('bob', 'parted', 'glasses'),
  },
  pablo: { ...warm, hair: '#6b4226', top: '#e9c46a', ground: '#bfe3cb', ...shown('short') },
  lucia: { ...tanned, hair: '#2a1b16', top: '#e5989b', ground: '#f6dfc8', ...shown('long', 'parted') },
  andres: { ...fair, hair: '#8d8781', top: '#52796f', ground: '#d5dfc9', ...shown('sides', 'beard', 'glasses') },
  elena: { ...dark, hair: '#1d1412', top: '#f2b134', ground: '#bfe0e2', ...shown('curls') },
  raul: { ...tanned, hair: '#2f211b', top: '#c1443c', ground: '#f3cfc6', ...shown('cropped', 'stubble') },
  silvia: { ...warm, hair: '#7a3b2e', top: '#6369d1', ground: '#d6d8f5', ...shown('bob', 'fringe') },
  oscar: { ...dark, hair: '#1a1311', top: '#2a9d8f', ground: '#f3e2a9', ...shown('cropped', 'glasses') },
}

const coloured = (skin, shade, hair, top, shorts, shoes) => ({ skin, shade, hair, top, shorts, shoes })

const silhouette = (skin, shade, top, shorts) => ({
  ...coloured(skin, shade, skin, top, shorts, shorts), features: 'none', smile: 'none', sole: shorts, socks: shorts,
})

/** Those of Korvana's own pictures. */
export const people = {
  ana: { ...coloured('#eab08a', '#cf9068', '#4a2c20', '#e6ff85', '#0b5c46', '#fb9220'), ...shown('tail', 'parted') },
  leo: { ...coloured('#b97a54', '#986041', '#1d1715', '#0f7558', '#12372c', '#fb9220'), ...shown('cropped', 'beard') },
  iris: { ...coloured('#f3c6a5', '#d9a683', '#c0713a', '#fb9220', '#2b323a', '#6369d1'), ...shown('bob', 'fringe') },
  omar: { ...coloured('#8a5638', '#6e422a', '#171210', '#6369d1', '#2b323a', '#e6ff85'), ...shown('cropped') },
  hugo: { ...coloured('#f3c6a5', '#d9a683', '#c0713a', '#6369d1', '#2b323a', '#e8505b'), ...shown('short') },
  nobody: silhouette('#cdc1b2', '#b8aa98', '#cdc1b2', '#b8aa98'),
  anybody: silhouette('#b5d3c5', '#98bfae', '#84b19e', '#5f9480'),
}

/** As a drawing has them. */
export const styleOf = (colours) => Object.entries(colours).map(([name, value]) => `--${name}: ${value}`).join('; ')
