import type { Entity } from '../records'
import { changesAtFirst } from '../words/lasting'
import { episodeNumberOf, type SeriesBible } from './bible'

const AT_FIRST =
  'Each "at_first" above is how the last episode has left them. Write how they are when THIS one begins, and where that is over, say so: after a year "the window is mended", "the eye is healed".'

/** Who and what returns, and what of it stays word for word. */
function castLines({ cast, places, objects = [] }: SeriesBible): string[] {
  const known: [heading: string, entities: readonly Entity[], members: readonly (keyof Entity)[]][] = [
    [
      'THE CAST SO FAR — a returning character keeps EXACTLY this "id", "name", "descriptor", "wardrobe", "gear" and "voice" (copy them; "leftAs" is what they wore last); new characters may join:',
      cast,
      ['wardrobe', 'gear', 'voice', 'leftAs'],
    ],
    ['THE PLACES SO FAR — reuse an id when the episode returns there:', places, []],
    [
      'THE THINGS SO FAR — a returning thing keeps EXACTLY this "id", "name" and "descriptor":',
      objects,
      ['leftAs'],
    ],
  ]
  const told = known.flatMap(([heading, entities, members]) => {
    const rows = entities.map((entity) => ({
      ...Object.fromEntries(
        ['id', 'name', 'descriptor', ...members].map((member) => [member, entity[member as keyof Entity]]),
      ),
      at_first: entity.kind === 'environment' ? changesAtFirst(entity).join('; ') : entity.atFirst,
    }))
    return rows.length > 0 ? [heading, JSON.stringify(rows)] : []
  })
  return told.length > 0 ? [...told, AT_FIRST] : []
}

/** What episodes have left open or planted, and none has come back to since. */
export function stillOpen({ episodes }: Pick<SeriesBible, 'episodes'>, what: 'openThreads' | 'planted') {
  const done = new Set(episodes.flatMap(({ resolved }) => resolved ?? []))
  return [...new Set(episodes.flatMap((episode) => episode[what] ?? []))].filter((text) => !done.has(text))
}

interface ContextOptions {
  /** Also who and what is known, to be copied. */
  cast?: boolean
  /** As the episode was ordered. */
  episodeNo?: number | string | null
}

/** The story so far, for whoever writes the next episode. */
export function seriesContextText(
  bible: SeriesBible | null | undefined,
  { cast = true, episodeNo }: ContextOptions = {},
): string {
  if (!bible || (bible.episodes.length === 0 && !bible.again)) return ''
  const { title, premise, episodes, again } = bible
  const { characters = {}, places = {} } = episodes.at(-1)?.endState ?? {}
  const standing = [
    ...Object.entries(characters).map(([id, text]) => `  ${id}: ${text}`),
    ...Object.entries(places).map(([id, text]) => `  ${id} (place): ${text}`),
  ]
  const listed = (heading: string, items: readonly string[]) =>
    items.length > 0 ? [heading, ...items.map((item) => `  - ${item}`)] : []
  return [
    `THIS IS EPISODE ${episodeNumberOf(bible, episodeNo)} OF THE SERIES "${title}"${premise && ` — ${premise.replace(/\.$/, '')}`}.`,
    ...(again
      ? [
          `THIS VERY EPISODE IS THERE ALREADY, AND IS MADE ONCE MORE. It told: ${again}`,
          'Tell this story again, with what the request wants different. Only a story that the request tells itself goes before it.',
        ]
      : []),
    ...(episodes.length > 0 ? ['PREVIOUSLY, episode by episode:'] : []),
    ...episodes.map(
      (episode) => `  ${episode.n}. ${episode.title && `${episode.title}: `}${episode.summary}`,
    ),
    ...(standing.length > 0 ? ['WHERE THINGS STAND at the end of the last episode:', ...standing] : []),
    ...listed(
      'OPEN THREADS — this episode picks up at least one of them, in action, never as a recap:',
      stillOpen(bible, 'openThreads'),
    ),
    ...listed('PLANTED EARLIER — pay one off when it fits, never explain it:', stillOpen(bible, 'planted')),
    ...(cast ? castLines(bible) : []),
  ].join('\n')
}
