import { outlineOf } from '@/both/nutrition/rows'
import { missing } from '@/both/platform/selector'
import { programCover } from '@/both/programs/tasks'
import { coverOf } from '@/both/training/media'
import { takeOverIfAlone } from './clients/shared/alone'
import { followPrices } from './landing/shared/prices'
import { togetherSql } from './platform/database/documents/sql'
import { newId } from './platform/database/store'
import { changeAll, type Update } from './platform/updates'

/** Updates of stored data, the oldest first. A new one goes to the end. None is ever changed or removed. */
export const updates: Update[] = [
  {
    name: 'messages know their pair',
    run: ({ database }) => {
      const [from, to] = ['from', 'to'].map((side) => `(doc #>> '{${side},_id}') COLLATE "C"`)
      return database.query(`UPDATE messages SET version = version + 1,
        doc = doc || jsonb_build_object('pair', least(${from}, ${to}) || ' ' || greatest(${from}, ${to}))
        WHERE NOT doc ? 'pair'`)
    },
  },
  {
    name: 'sessions in calendars leave out the others',
    run: ({ database }) => database.query(`UPDATE "calEvents" SET version = version + 1,
      doc = doc #- '{payload,participants}'
      WHERE doc #> '{payload,_id}' IS NOT NULL AND doc #> '{payload,participants}' IS NOT NULL`),
  },
  {
    name: 'workouts have a cover',
    run: (context) => changeAll(context, context.db.workouts, (workout) => {
      workout.cover = coverOf(workout.exercises)
    }),
  },
  {
    name: 'programs have a cover',
    run: (context) => changeAll(context, context.db.programs, (stored) => {
      stored.cover = programCover(stored.program)
    }),
  },
  {
    name: 'public pages tell what products cost now',
    async run({ db, commit }) {
      for (const product of await db.addons.find({}, ['professionalId', 'price'])) {
        await db.professionals.update(product.professionalId, ({ landingInfo }) => followPrices(landingInfo, [product]))
        // A commit for each product, because all pages together may be more than one transaction may write.
        await commit()
      }
    },
  },
  {
    name: 'plans of nutrition have an outline',
    run: (context) => changeAll(context, context.db.nutritionPlans, (plan) => {
      plan.outline = outlineOf(plan)
    }),
  },
  {
    name: 'templates of forms have an id',
    run: (context) => changeAll(context, context.db.professionals, (trainer) => {
      trainer.forms = trainer.forms?.map((form) => ({ ...form, id: form.id ?? newId() }))
    }),
  },
  {
    name: 'who works alone looks after all his clients',
    async run(context) {
      const owners = await context.db.professionals.find({ 'subscriptionData.teamProfessional': missing }, [])
      for (const { _id } of owners) {
        await takeOverIfAlone(context, _id)
        await context.commit()
      }
    },
  },
  {
    name: 'metrics lie with their records',
    run: ({ database }) => database.query(`${togetherSql('clients')} AND history #> '{evolution,metrics}' IS NOT NULL`),
  },
]
