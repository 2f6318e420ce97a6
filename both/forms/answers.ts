/** Why a form takes no answers: its client has sent them from another device, or his trainer has filled it in. */
export const alreadyAnswered = 'Ya estaba respondido, y valen las respuestas que se dieron entonces.'
