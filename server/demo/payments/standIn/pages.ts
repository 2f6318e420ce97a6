import { withComma } from '@/both/numbers'
import { pdf } from '@/server/demo/documents/pdf'
import type { Answer } from './api'
import { newId } from './books'
import cardField from './cardField.js?raw'
import { charge, expectStatus, linesOf } from './invoices'
import type { Platform } from './platform'

/** Pages of the stand-in, which people open in their browser. */

type Page = (platform: Platform, query: URLSearchParams, id: string) => Answer

const escaped = (text: string) => text.replace(/[&<>"']/g, (sign) => `&#${sign.charCodeAt(0)};`)

const page = (title: string, links: Record<string, string> = {}): Answer => ({
  status: 200,
  headers: { 'Content-Type': 'text/html; charset=utf-8' },
  body: `<!doctype html><html lang="es"><meta name="viewport" content="width=device-width"><title>${title}</title>
    <link rel="icon" href="data:,">
    <main style="max-width:28rem;margin:15vh auto;padding:1rem;font:1rem/1.5 system-ui"><h1>${title}</h1>
    <p>Esto es una simulación del servicio de pagos: no se mueve dinero de verdad.</p>
    ${Object.entries(links).map(([text, to]) => `<p><a href="${escaped(to)}">${text}</a></p>`).join('')}</main>`,
})

const redirect = (to: string): Answer => ({ status: 303, headers: { Location: to } })

const euros = (cents: number) => `${withComma((cents / 100).toFixed(2))} euros`

export const pages: Record<string, Page> = {
  'GET /v3': () => ({ status: 200, headers: { 'Content-Type': 'text/javascript; charset=utf-8' }, body: cardField }),

  'GET /express/oauth/authorize': (_, query) => page('Crea tu cuenta de pagos', {
    'Crear la cuenta': `/express/oauth/granted?${query}`,
    'Volver sin crearla': query.get('redirect_uri') ?? '',
  }),
  'GET /express/oauth/granted': (platform, query) => {
    const code = newId('ac')
    platform.codes.set(code, platform.open().account)
    return redirect(`${query.get('redirect_uri')}?${new URLSearchParams({ code, state: query.get('state') ?? '' })}`)
  },

  'GET /onboarding': (_, query) => page('Crea tu cuenta de pagos', {
    'Crear la cuenta': `/onboarding/done?${query}`,
    'Volver sin crearla': query.get('return_url') ?? '',
  }),
  'GET /onboarding/done': (platform, query) => {
    const { books, tell } = platform.desk(query.get('account') ?? '')
    books.chargesEnabled = true
    tell('account.updated', { id: books.account })
    return redirect(query.get('return_url') ?? '')
  },

  'GET /dashboard/:id': () => page('Tu cuenta de pagos'),

  'GET /invoices/:id': (_, query, id) =>
    page('Paga tu factura', { 'Confirmar el pago': `/invoices/${id}/paid?${query}` }),
  'GET /invoices/:id/paid': (platform, query, id) => {
    const desk = platform.desk(query.get('account') ?? '')
    const invoice = desk.get('invoice', id)
    expectStatus(invoice, 'open', 'uncollectible')
    charge(desk, invoice)
    return page('Factura pagada')
  },

  'GET /documents/:id': (platform, query, id) => {
    const desk = platform.desk(query.get('account') ?? '')
    const invoice = desk.get('invoice', id)
    const lines = linesOf(desk, invoice).map(({ description, amount }) => `${description}: ${euros(amount)}`)
    const body = pdf(`Factura ${invoice.number}`, [
      desk.get('customer', invoice.customer).name ?? '', ...lines, `Total: ${euros(invoice.total)}`,
    ])
    return { status: 200, headers: { 'Content-Type': 'application/pdf' }, body }
  },
}
