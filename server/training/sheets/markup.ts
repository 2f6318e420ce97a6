import sanitize from 'sanitize-html'

/** A sheet comes from a page as markup. What is left of it here can be read, and can do nothing else. */

const styles = [
  'color', 'background', 'background-color', 'font-family', 'font-size', 'font-style', 'font-weight', 'line-height',
  'letter-spacing', 'text-align', 'text-transform', 'text-decoration', 'vertical-align', 'white-space', 'overflow-wrap',
  'word-break', 'display', 'float', 'clear', 'width', 'min-width', 'max-width', 'height', 'max-height', 'object-fit',
  'border-radius', 'border-collapse', 'border-spacing', 'table-layout', 'list-style', 'break-inside', 'break-after',
  'page-break-inside', 'page-break-after',
  ...['margin', 'padding', 'border'].flatMap((box) =>
    ['', '-top', '-right', '-bottom', '-left', '-width', '-style', '-color'].map((side) => box + side)),
]

/** Words, figures and colours: no brackets but those of a colour, so nothing that loads an address. */
const plainValue = /^(?:[\w\s#%.,'"-]|rgba?\([\d\s.,%/]+\))+$/

const allowed: sanitize.IOptions = {
  allowedTags: [
    'div', 'section', 'header', 'p', 'span', 'h1', 'h2', 'h3', 'h4', 'h5', 'h6', 'b', 'strong', 'i', 'em', 'small',
    'br', 'hr', 'ul', 'ol', 'li', 'table', 'thead', 'tbody', 'tfoot', 'tr', 'th', 'td', 'img',
  ],
  allowedAttributes: {
    '*': ['style', 'align', 'valign', 'width', 'height'],
    'table': ['role', 'cellpadding', 'cellspacing'],
    'td': ['colspan', 'rowspan'],
    'th': ['colspan', 'rowspan', 'scope'],
    'img': ['src', 'alt'],
  },
  allowedStyles: { '*': Object.fromEntries(styles.map((name) => [name, [plainValue]])) },
  allowedSchemes: ['http', 'https', 'cid'],
  nonTextTags: ['script', 'style', 'textarea', 'option', 'button', 'title', 'svg'],
}

/** `sourceOf` says where the mail finds a picture; one for which it knows no place is left out. */
export const cleaned = (markup: string, sourceOf: (src: string) => string | undefined): string =>
  sanitize(markup, {
    ...allowed,
    transformTags: {
      img: (tagName, attribs) => ({ tagName, attribs: { ...attribs, src: sourceOf(attribs.src ?? '') ?? '' } }),
    },
    exclusiveFilter: ({ tag, attribs }) => tag === 'img' && !attribs.src,
  })

const signs: Record<string, string> = { '&lt;': '<', '&gt;': '>', '&quot;': '"', '&amp;': '&' }

/** Cleaned markup for mail programs that show none. */
export const asText = (clean: string): string =>
  clean
    .replace(/<(br|hr|\/(div|p|h\d|li|tr))\b[^>]*>/g, '\n')
    .replace(/<\/t[dh]>/g, ' ')
    .replace(/<[^>]*>/g, '')
    .replace(/&(lt|gt|quot|amp);/g, (name) => signs[name] ?? name)
    .split('\n').map((line) => line.trim()).filter(Boolean).join('\n')

export const framed = (clean: string): string => `<!doctype html>
<html lang="es">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<meta name="color-scheme" content="light">
</head>
<body style="margin:0;background:#ffffff">
<div style="max-width:720px;margin:0 auto;padding:24px 16px;color:#171c21;
  font:15px/1.5 system-ui,-apple-system,'Segoe UI',Roboto,Arial,sans-serif">${clean}</div>
</body>
</html>`
