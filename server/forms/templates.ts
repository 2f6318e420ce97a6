import { z } from 'zod'
import { changeOwnRecord } from '@/both/ownRecord'
import { Refusal } from '@/both/platform/caller'
import type { FormQuestion, FormTemplate } from '@/collections/forms'
import { count, flag, shapeOf, text } from '@/server/platform/arguments'
import { trainerMutation } from '@/server/platform/mutations'

/** The form templates in a trainer's own record. Their names tell them apart, so no two have the same. */

const name = text(500)
const question = shapeOf<FormQuestion>()({ question: text() })
const template = shapeOf<FormTemplate>()({ name, automatic: flag, questions: z.array(question).max(500) })

const changeForms = <Args extends unknown[]>(change: (forms: FormTemplate[], ...args: Args) => FormTemplate[]) =>
  changeOwnRecord<Args>((trainer, ...args) => void (trainer.forms = change(trainer.forms ?? [], ...args)))

function placeOf(forms: FormTemplate[], wanted: string): number {
  const place = forms.findIndex((form) => form.name === wanted)
  if (place < 0) throw new Refusal('Este formulario ya no existe.')
  return place
}

function expectFreeName(forms: FormTemplate[], wanted: string): void {
  if (!wanted.trim()) throw new Refusal('Escribe el nombre del formulario.')
  if (forms.some((form) => form.name === wanted)) throw new Refusal('Ya existe un Formulario con ese Nombre')
}

export const templateMethods = {
  addFormQuestions: trainerMutation([template], changeForms((forms, form: FormTemplate) => {
    expectFreeName(forms, form.name)
    return [...forms, form]
  })),

  updateForm: trainerMutation([template, name], changeForms((forms, form: FormTemplate, oldName: string) => {
    const place = placeOf(forms, oldName)
    if (form.name !== oldName) expectFreeName(forms, form.name)
    return forms.with(place, form)
  })),

  /** The list may have changed since the page saw it: then the name holds, not the place. */
  deleteForm: trainerMutation([count, name], changeForms((forms, index: number, wanted: string) =>
    forms.toSpliced(forms[index]?.name === wanted ? index : placeOf(forms, wanted), 1))),
}
