// Stands in for the payment service's script on the card pages: its card field, and the window of a bank.
{
  const address = new URL(document.currentScript.src).origin

  const isAhead = (typed) => {
    const [, month, year] = /^(0[1-9]|1[0-2]) \/ (\d\d)$/.exec(typed) ?? []
    return new Date(2000 + Number(year), Number(month)) > new Date()
  }

  const parts = [
    {
      label: 'Número de tarjeta', hint: 'Número de tarjeta', mistake: 'El número de tu tarjeta está incompleto.',
      shape: (digits) => digits.slice(0, 16).replace(/\d{4}(?=\d)/g, '$& '), isRight: (typed) => typed.length === 19,
    },
    {
      label: 'Caducidad', hint: 'MM / AA', mistake: 'La fecha de caducidad de tu tarjeta no es válida.',
      shape: (digits) => digits.slice(0, 4).replace(/^\d\d(?=\d)/, '$& / '), isRight: isAhead,
    },
    {
      label: 'CVC', hint: 'CVC', mistake: 'El código de seguridad de tu tarjeta está incompleto.',
      shape: (digits) => digits.slice(0, 3), isRight: (typed) => typed.length === 3,
    },
  ]

  /**
   * Creates the card field. A shadow root keeps it apart from the page's forms and styles, as a frame does the real
   * one.
   */
  function cardField() {
    const listeners = new Map()
    const host = document.createElement('div')
    const root = host.attachShadow({ mode: 'open' })
    root.innerHTML = `<style>
      :host { display: grid; gap: .5rem; grid-template-columns: 1fr 4.25rem 2.25rem }
      input { background: none; border: 0; font: inherit; height: 2.75rem; min-width: 0; outline: 0; padding: 0 }
    </style>${parts.map(({ label, hint }) => `<input aria-label="${label}" placeholder="${hint}" inputmode="numeric">`).join('')}`
    const inputs = [...root.querySelectorAll('input')]
    const mark = (name, isSo) => host.parentElement?.classList.toggle(`StripeElement--${name}`, isSo)

    function tell(message) {
      mark('invalid', !!message)
      const error = message ? { type: 'validation_error', message } : undefined
      listeners.get('change')?.({ error })
      return error
    }

    parts.forEach(({ shape, isRight, mistake }, index) => {
      const input = inputs[index]
      input.addEventListener('focus', () => mark('focus', true))
      input.addEventListener('blur', () => {
        mark('focus', false)
        if (input.value && !isRight(input.value)) tell(mistake)
      })
      input.addEventListener('input', () => {
        input.value = shape(input.value.replace(/\D/g, ''))
        tell()
        if (isRight(input.value)) inputs[index + 1]?.focus()
      })
    })

    return {
      on: (event, listener) => listeners.set(event, listener),
      mount(place) {
        place.replaceChildren(host)
        listeners.get('ready')?.()
      },
      destroy: () => host.remove(),
      read: () => ({
        number: inputs[0].value.replaceAll(' ', ''),
        error: tell(parts.find(({ isRight }, index) => !isRight(inputs[index].value))?.mistake),
      }),
    }
  }

  const askTheBank = (what) => new Promise((resolve) => {
    const dialog = document.createElement('dialog')
    dialog.ariaLabel = 'Tu banco'
    dialog.style.cssText = 'border: 0; border-radius: 1rem; padding: 1.5rem; width: 22rem'
    dialog.innerHTML = `<h2>Tu banco</h2><p>Esto es una simulación: no se mueve dinero de verdad.</p>
      <form method="dialog" class="d-grid gap-2">
        <button value="approved" class="btn btn-primary">Confirmar ${what}</button>
        <button value="denied" class="btn btn-secondary">Rechazar ${what}</button>
      </form>`
    dialog.addEventListener('close', () => {
      dialog.remove()
      resolve(dialog.returnValue || 'denied')
    })
    document.body.append(dialog)
    dialog.showModal()
  })

  window.Stripe = (key, { stripeAccount }) => {
    const post = (path, secret, form) =>
      fetch(`${address}/v1/${path.replace(':id', secret.split('_secret_')[0])}`, {
        method: 'POST',
        headers: { 'Authorization': `Bearer ${key}`, 'Stripe-Account': stripeAccount },
        body: new URLSearchParams({ client_secret: secret, ...form }),
      })
        .then((answer) => answer.json())
        .catch(() => ({ error: { type: 'api_connection_error', message: 'No hay conexión con el servicio de pagos.' } }))

    /** Asks the buyer in the bank's name about an intent, and returns the intent after the answer. */
    const confirm = async (path, secret, what) =>
      post(`${path}/:id/authenticate`, secret, { outcome: await askTheBank(what) })

    return {
      elements: () => ({ create: cardField }),
      async confirmCardSetup(secret, { payment_method: { card, billing_details: { name } } }) {
        const { number, error } = card.read()
        const taken = error ? { error } : await post('setup_intents/:id/confirm', secret, {
          'payment_method_data[card][number]': number,
          'payment_method_data[billing_details][name]': name,
        })
        const answer = taken.status === 'requires_action' ? await confirm('setup_intents', secret, 'la tarjeta') : taken
        return answer.error ? answer : { setupIntent: answer }
      },
      async confirmCardPayment(secret) {
        const answer = await confirm('payment_intents', secret, 'el pago')
        return answer.error ? answer : { paymentIntent: answer }
      },
    }
  }
  window.Stripe.version = 'endive'
}
