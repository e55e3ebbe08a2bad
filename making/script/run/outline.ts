import { isRecord, recordIn, searchable } from '@/common/basics'
import type { VideoType } from '@/common/generation'
import { withTexts } from '@/common/media'
import type { Verdict } from '@/making/model'
import { deadOrLostFaults } from '../canon/faults'
import { canonicalEntities, withGone } from '../canon/lookup'
import { conceptSlug, coverageFaults, type StorySpine, spineFaults, type VideoForm } from '../kinds'
import {
  checkCast,
  checkCharacterDetail,
  checkPlaces,
  ensureTwoSpeakers,
  minPlacesFor,
  sceneOutcomeFaults,
} from '../outline'
import type { Entity, ScriptBrief } from '../records'
import { isGenericLabel, lookAlikeFaults, referenceNameFaults } from '../reference/names'
import { inheritSeriesEntities, seriesCastFaults } from '../series/inherit'
import { parseEntities } from '../storyboard'
import { callName, namedCharacters } from '../words/characters'
import { contentWords } from '../words/sameness'
import { type OutlineRow, readOutlineRows, rowPlace } from '../words/sceneRows'
import { withName } from '../words/values'
import type { KnownStory } from './known'

/** What is decided about a video before its plan is asked for. */
interface OutlineContext extends KnownStory {
  brief: ScriptBrief
  type: Pick<VideoType, 'dialogue' | 'cast'>
  spine: StorySpine | null
  form: VideoForm
  sceneCount: number
  maxSteps: number
}

export interface OutlineReading {
  /** The answer as the model gave it. */
  outline: Record<string, unknown>
  entities: Entity[]
  rows: OutlineRow[]
  spine: Record<string, unknown> | null
  warnings: string[]
}

interface Plan extends OutlineContext {
  entities: readonly Entity[]
  rows: readonly OutlineRow[]
  value: unknown
}

/** What makes a plan weak, in the order in which it is told. */
const PLAN_CHECKS: readonly ((plan: Plan) => string[])[] = [
  ({ value, spine, entities, brief, maxSteps }) =>
    spineFaults(value, spine, {
      promptWords: contentWords(brief.prompt),
      entityWords: entities.flatMap(({ name, id }) => [
        ...contentWords(name),
        ...contentWords(id),
        callName(name),
      ]),
      maxSteps,
      language: brief.language,
    }),
  ({ rows, spine }) => coverageFaults(rows, spine),
  ({ rows, entities, type, sceneCount, brief }) =>
    checkPlaces(rows, entities, type.dialogue ? 1 : minPlacesFor(sceneCount, brief.targetSeconds)),
  ({ value, entities, type, series }) =>
    type.dialogue ? [...checkCast(value, entities), ...seriesCastFaults(value, entities, series)] : [],
  ({ entities, projectDetails }) => deadOrLostFaults(entities, projectDetails),
  ({ rows }) => sceneOutcomeFaults(rows),
  ({ entities, referenceStory }) => referenceNameFaults(entities, referenceStory),
  ({ entities, type }) =>
    type.dialogue && entities.filter(({ kind }) => kind === 'environment').length > 2
      ? ['An episode happens in one place, or two at most. Cut the "environment" entities down to two.']
      : [],
  ({ entities, form }) =>
    form.shots.closesWithCreator && namedCharacters(entities).length === 0
      ? [
          'There is no creator: a portrait advert needs exactly one "character" entity with a "voice" — the person who talks to the camera and holds the product.',
        ]
      : [],
]

/** Characters whom the model called "Person A" get the name of that person. */
const withReferenceNames = (entities: readonly Entity[], story: KnownStory['referenceStory']): Entity[] =>
  entities.map((entity) => {
    if (!story || entity.kind !== 'character' || !isGenericLabel(entity.name)) return entity
    const person = story.people.find(({ label, name }) => label === entity.name || name === entity.name)
    if (!person || isGenericLabel(person.name)) return entity
    return { ...entity, name: person.name, figure: entity.figure || person.name }
  })

const spoken = (text: string) => ` ${(searchable(text).match(/[\p{L}\d]+/gu) ?? []).join(' ')} `

/**
 * Only whom the request means by its words can look different by it: models tell of changes that nobody has asked for.
 */
const withOrderedChanges = (entities: readonly Entity[], { prompt }: ScriptBrief): Entity[] =>
  entities.map(({ change, ordered = '', ...entity }) => {
    const names = entity.name.toLowerCase().match(/\p{L}{3,}/gu) ?? []
    const isNamed = names.some((name) => spoken(prompt).includes(` ${name}`))
    const isMeant = /\p{L}/u.test(ordered) && spoken(prompt).includes(spoken(ordered))
    return change && (isNamed || isMeant) ? { ...entity, change } : entity
  })

/** The plan in an answer, or what to mend in it; the last attempt stands with its faults told. */
export function readOutline(
  answer: unknown,
  context: OutlineContext,
  isLastAttempt: boolean,
): Verdict<OutlineReading> {
  const told = recordIn(answer)
  const warnings: string[] = []
  const written = withOrderedChanges(parseEntities(told.entities, warnings), context.brief)
  const { entities: returning, ids } = inheritSeriesEntities(
    withGone(written, context.projectDetails),
    context.series,
  )
  const entities = withReferenceNames(
    canonicalEntities(returning, context.projectDetails),
    context.referenceStory,
  )
  // Who was renamed since is called so in the whole plan: a line of "Toni" would be nobody's.
  const outline = entities.reduce((plan, { kind, name }, index) => {
    const old = written[index]!.name
    if (kind !== 'character' || !old || name.includes(old)) return plan
    return withTexts(plan, (text) => withName(text, old, name))
  }, told)
  const rows = readOutlineRows(outline.scene_outline).map((row) => {
    const place = ids.get(rowPlace(row))
    return place ? { ...row, environment_id: place } : row
  })
  warnings.push(...lookAlikeFaults(entities))
  if (context.type.cast) warnings.push(...checkCharacterDetail(entities))
  const plan = { ...context, entities, rows, value: outline.spine }
  const faults = PLAN_CHECKS.flatMap((faultsOf) => faultsOf(plan))
  if (rows.length === 0) return { ok: false, errors: ['scene_outline is empty.', ...faults] }
  if (faults.length > 0 && !isLastAttempt) return { ok: false, errors: faults }

  const spine = isRecord(outline.spine) ? outline.spine : null
  if (typeof spine?.concept === 'string') spine.concept = conceptSlug(spine.concept)
  const speakers = context.type.dialogue ? ensureTwoSpeakers(spine, entities) : { entities, warnings: [] }
  return {
    ok: true,
    outline,
    entities: speakers.entities,
    rows,
    spine,
    warnings: [
      ...warnings,
      ...faults.map((fault) => `Der Aufbau des Skripts ist schwach: ${fault}`),
      ...speakers.warnings,
    ],
  }
}
