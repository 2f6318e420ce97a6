import sanitize from 'sanitize-html'
import { Refusal } from '@/both/platform/caller'

/** Cleans the markup of a sheet, which comes from a page. What is left can be read, and can do nothing else. */

const styles = [
  'color', 'background', 'background-color', 'font-family', 'font-size', 'font-style', 'font-weight', 'line-height',
  'letter-spacing', 'text-align', 'text-transform', 'text-decoration', 'vertical-align', 'white-space', 'overflow-wrap',
  'word-break', 'display', 'float', 'clear', 'width', 'min-width', 'max-width', 'height', 'max-height', 'object-fit',
  'border-radius', 'border-collapse', 'border-spacing', 'table-layout', 'list-style', 'break-inside', 'break-after',
  'page-break-inside', 'page-break-after',
  ...['margin', 'padding', 'border'].flatMap((box) =>
    ['', '-top', '-right', '-bottom', '-left', '-width', '-style', '-color'].map((side) => box + side)),
]

/** Values of styles: words, figures and colours. Only a colour may have brackets, so no value can load an address. */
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
  // The library's own check of styles uses a parser that takes quadratic time.
  parseStyleAttributes: false,
  nonTextTags: ['script', 'style', 'textarea', 'option', 'button', 'title', 'svg'],
}

const allowedStyles = new Set(styles)

const plainStyle = (style: string): string =>
  style.split(';').flatMap((declaration) => {
    const [name = '', value = '', ...rest] = declaration.split(':').map((part) => part.trim())
    return !rest.length && allowedStyles.has(name.toLowerCase()) && plainValue.test(value) ? [`${name}:${value}`] : []
  }).join(';')

/**
 * Limits for tags and character references, and for the depth. Nobody else is served while a sheet is cleaned, and the
 * parser takes quadratic time in the depth. Even a readable sheet of a million letters stays below.
 */
const mostSigns = 40_000
const deepest = 50
const tooIntricate = () => new Refusal('Esta hoja es demasiado compleja para enviarla.')

interface CleanSheet {
  markup: string
  /** The addresses of the pictures. The markup contains their indexes in this list. */
  pictures: string[]
}

export function cleaned(given: string): CleanSheet {
  if (given.split(/[<&]/, mostSigns + 2).length > mostSigns + 1) throw tooIntricate()
  const pictures: string[] = []
  let depth = 0
  const markup = sanitize(given, {
    ...allowed,
    onOpenTag() {
      if (++depth > deepest) throw tooIntricate()
    },
    onCloseTag: () => void depth--,
    transformTags: {
      '*': (tagName, { style, ...attribs }) => {
        const plain = style && plainStyle(style)
        if (plain) attribs.style = plain
        if (tagName === 'img') attribs.src = String(pictures.push(attribs.src ?? '') - 1)
        return { tagName, attribs }
      },
    },
  })
  return { markup, pictures }
}

/**
 * Inserts the pictures' sources, and removes pictures without one. The library's own filter would copy the whole sheet
 * for each picture.
 */
export const withPictures = ({ markup, pictures }: CleanSheet, sources: Map<string, string>): string =>
  markup.replace(/<img [^>]*?\bsrc="(\d+)"[^>]*>/g, (tag, place: string) => {
    const source = sources.get(pictures[Number(place)] ?? '')
    return source ? tag.replace(`src="${place}"`, `src="${source}"`) : ''
  })

const signs: Record<string, string> = { '&lt;': '<', '&gt;': '>', '&quot;': '"', '&amp;': '&' }

/** Returns the text of cleaned markup, for mail programs that show no markup. */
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
