import { z } from 'zod'
import { changeOwnRecord } from '@/both/ownRecord'
import { Refusal } from '@/both/platform/caller'
import type { MutationContext } from '@/both/platform/mutation'
import { ownChanges } from '@/both/platform/versions'
import type { FormQuestion, FormTemplate } from '@/collections/forms'
import { count, flag, id, lastSeen, optional, shapeOf, text } from '@/server/platform/arguments'
import { trainerMutation } from '@/server/platform/mutations'

/** The form templates in a trainer's own record. Their names are unique, because clients know a form by its name. */

type Written = Omit<FormTemplate, 'id'>

const name = text(500)
const question = shapeOf<FormQuestion>()({ question: text() })
const template = shapeOf<Written>()({ name, automatic: flag, questions: z.array(question).max(500) })

const changeForms = <Args extends unknown[]>(change: (forms: FormTemplate[], ...args: Args) => FormTemplate[]) =>
  changeOwnRecord<Args>((trainer, ...args) => void (trainer.forms = change(trainer.forms ?? [], ...args)))

/** Returns the index of a template. Its id counts, since it may have been renamed. Earlier pages send only the name. */
function placeOf(forms: FormTemplate[], wanted: string, wantedId?: string): number {
  const place = forms.findIndex((form) => (form.id && wantedId ? form.id === wantedId : form.name === wanted))
  if (place < 0) throw new Refusal('Este formulario ya no existe.', 'recordGone')
  return place
}

function expectFreeName(forms: FormTemplate[], wanted: string): void {
  if (!wanted.trim()) throw new Refusal('Escribe el nombre del formulario.')
  if (forms.some((form) => form.name === wanted)) throw new Refusal('Ya existe un Formulario con ese Nombre')
}

const add = changeForms((forms, form: FormTemplate) => {
  expectFreeName(forms, form.name)
  return [...forms, form]
})

export const templateMethods = {
  addFormQuestions: trainerMutation([template], (context: MutationContext, form) =>
    add(context, { ...form, id: context.newId() })),

  updateForm: trainerMutation(
    [template, name, optional(id), lastSeen(template)],
    changeForms((forms, form: Written, oldName: string, formId?: string, known?: Written) => {
      const place = placeOf(forms, oldName, formId)
      const changed = { ...forms[place]!, ...ownChanges(forms[place]!, form, known) }
      if (changed.name !== forms[place]!.name) expectFreeName(forms, changed.name)
      return forms.with(place, changed)
    }),
  ),

  /** Deletes a template. The list may have changed since the page saw it, so the form counts and not the index. */
  deleteForm: trainerMutation(
    [count, name, optional(id)],
    changeForms((forms, index: number, wanted: string, formId?: string) =>
      forms.toSpliced(!formId && forms[index]?.name === wanted ? index : placeOf(forms, wanted, formId), 1)),
  ),
}
