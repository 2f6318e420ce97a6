// The people in the photos: their colours, hair, glasses and mood.

const fair = '#f5cdb0'
const warm = '#eab58f'
const tanned = '#cf9469'
const dark = '#94603f'

export const slender = { build: { shoulders: 14, chest: 7.6, waist: 4.4, hips: 7.4 } }

/** The people of the demonstration. */
export const faces = {
  laura: { ...slender, skin: warm, hair: '#5a3322', top: '#0f766e', ground: '#a7ddd3', has: ['tail'] },
  diego: { skin: tanned, hair: '#241a16', top: '#2b323a', ground: '#c5cfda', has: ['short', 'beard'] },
  marta: { ...slender, skin: fair, hair: '#b5673a', top: '#f4845f', ground: '#ffd9b8', has: ['tail', 'fringe'] },
  javier: { skin: warm, hair: '#3a2a22', top: '#3d5a80', ground: '#b9d3ea', has: ['short', 'stubble'] },
  carmen: {
    ...slender,
    skin: fair,
    hair: '#c9c6c2',
    brows: '#8d8781',
    top: '#8e5572',
    ground: '#eccfe0',
    has: ['bob', 'glasses'],
  },
  pablo: { skin: warm, hair: '#6b4226', top: '#e9c46a', ground: '#bfe3cb', has: ['short'] },
  lucia: { ...slender, skin: tanned, hair: '#2a1b16', top: '#e5989b', ground: '#f6dfc8', has: ['long'] },
  andres: { skin: fair, hair: '#8d8781', top: '#52796f', ground: '#d5dfc9', has: ['short', 'beard', 'glasses'] },
  elena: { ...slender, skin: dark, hair: '#1d1412', top: '#f2b134', ground: '#bfe0e2', has: ['curls'] },
  raul: { skin: tanned, hair: '#2f211b', top: '#c1443c', ground: '#f3cfc6', has: ['short', 'stubble'] },
  silvia: { ...slender, skin: warm, hair: '#7a3b2e', top: '#6369d1', ground: '#d6d8f5', has: ['bob', 'fringe'] },
  oscar: { skin: dark, hair: '#1a1311', top: '#2a9d8f', ground: '#f3e2a9', has: ['short', 'glasses'] },
}

const coloured = (skin, hair, top, shorts, shoes) => ({ skin, hair, top, shorts, shoes })

/** The people in Korvana's own pictures. */
export const people = {
  ana: { ...slender, ...coloured('#eab08a', '#4a2c20', '#e6ff85', '#0b5c46', '#fb9220'), has: ['tail'] },
  leo: { ...coloured('#b97a54', '#1d1715', '#0f7558', '#12372c', '#fb9220'), has: ['short', 'stubble'] },
  iris: { ...slender, ...coloured('#f3c6a5', '#c0713a', '#fb9220', '#2b323a', '#6369d1'), has: ['bob', 'fringe'] },
  omar: { ...coloured('#8a5638', '#171210', '#6369d1', '#2b323a', '#e6ff85'), has: ['short'] },
  hugo: { ...coloured('#f3c6a5', '#c0713a', '#6369d1', '#2b323a', '#e8505b'), has: ['short'] },
  anybody: { ...coloured('#ead9c4', '#c9b08f', '#8fbfa9', '#4f8f78', '#f6efe6'), has: ['short', 'calm'] },
}
