export const notSetUp = 'Los pagos con tarjeta no están configurados en esta plataforma.'

export const paymentUnderWay = 'Ya hay un pago tuyo en curso. Espera unos minutos antes de volver a intentarlo.'

export const hasPlan = 'Ya tienes un plan en marcha. Habla con tu entrenador si quieres cambiarlo.'

export const noPlaceLeft = 'Ya no quedan plazas libres con este entrenador.'

export const invalidCoupon = 'El cupón introducido no es válido'

/** Tells a client about a credit. `sum` is in the notation of the screen or the mail. */
export const creditText = (sum: string) =>
  `Tienes ${sum} a tu favor por un cambio de plan. Se descuentan de tus próximos pagos: si no va a haber más, pide a `
  + 'tu entrenador que te los devuelva.'

export const takesNoCards = 'Por ahora, este entrenador no acepta pagos con tarjeta.'
