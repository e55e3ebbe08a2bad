import { type StyleBible, wholeWords } from '@/making/script'
import { withoutCrowds } from './people'
import { hasBodies } from './physics'
import type { Seen } from './seen'
import { joinPresent, labelled } from './words'

/** What is known only of a look that was read off a film. */
const STYLE_FIELDS = [
  ['medium', ''],
  ['realism', 'realism: '],
  ['lighting', 'lighting: '],
  ['lens', 'lens: '],
  ['texture', 'texture: '],
  ['films', 'in the look of: '],
] as const

export const hasDetailedStyle = (style: StyleBible): boolean => STYLE_FIELDS.some(([field]) => style[field])

export const styleText = (style: StyleBible): string =>
  joinPresent(
    [
      style.look,
      ...STYLE_FIELDS.map(([field, label]) => labelled(label, style[field] ?? '')),
      labelled('colour palette: ', style.palette.join(', ')),
      labelled('grade: ', style.grade),
    ],
    '. ',
  ).replaceAll('..', '.')

export const styleTextWithoutGrade = (style: StyleBible): string =>
  styleText({ ...style, grade: '', films: '' })

/** For things and empty places: whoever is told of is drawn. What a look begins with is its medium. */
export function withoutPeople(style: StyleBible): StyleBible {
  const [medium = ''] = style.look.split(/[,;.]/)
  const rest = withoutCrowds(style.look.slice(medium.length).replace(/^\W+/, ''))
  return { ...style, look: joinPresent([medium, rest]) }
}

export const styleOfShot = (seen: Seen): StyleBible =>
  hasBodies(seen) ? seen.storyboard.styleBible : withoutPeople(seen.storyboard.styleBible)

/** Dirt, faults of a lens, and what only several moments or sides show. */
const NOT_ON_SHEETS = wholeWords(
  [
    'noise, noisy, grain, grainy, film texture, digital texture, soft edge, soft edges, compression',
    'scratches, tracking errors, scan lines, low resolution, gate weave',
    'soft focus, soft centre, light leak, light leaks, vignette, dark corners',
    'artefact, artefacts, artifact, artifacts, earlier frames, stroke by stroke, several viewpoints',
    'digital glitches, displaced colour channels, data moshing, broken blocks, colour fringes, chroma bleeding',
    'smeared colours, speed lines, squash and stretch, smooth easing, tremble',
  ].flatMap((words) => words.split(', ')),
)

/** Of old films; that of a candle is its light. */
const FLICKER = /^\s*flicker\W*$/i

/** People and things upon a plain ground have its light and their own colours. */
export const studioStyle = (style: StyleBible): string =>
  cleanStyleText({ ...style, lighting: '', lens: '', palette: [], grade: '' })

/** The look without what makes a picture less clean: sheets are to be seen sharply. */
export const cleanStyleText = (style: StyleBible): string =>
  (styleText({ ...style, texture: '', films: '' }).match(/[^,.;]*[,.;]?/g) ?? [])
    .map((clause) =>
      NOT_ON_SHEETS.test(clause) || FLICKER.test(clause) ? clause.replace(/[^.]+/, '') : clause,
    )
    .join('')
    .replace(/\s+/g, ' ')
    .replace(/[,;\s]*\.(?:\s*\.)*/g, '.')
    .replace(/^[\s.]+|[,;]?\s*$/g, '')
