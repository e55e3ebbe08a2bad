/*
 * Puts a measured style into words and finds out from words which look is meant. The first half
 * makes a German line, German project facts and an English camera sentence, with the moves named
 * through one table. The second half joins shared German and English word lists into regular
 * expressions that judge prompts and looks. These are built once on loading and have no global
 * flag, so a call leaves no search position behind for the next.
 */
import { rounded } from '@/common/basics'
import type { ReferenceStyleMeasure, StyleBible } from '../../records'
import { lastSaid } from '../../words/lastSaid'

type Measure = ReferenceStyleMeasure

/**
 * Opposite directions share their wording, which lets `movesIn` add up their shares. A move that
 * isn't listed keeps its raw name.
 */
const MOVES: Readonly<Record<string, readonly [german: string, english: string]>> = {
  static: ['statisch (Stativ)', 'locked-off static camera'],
  'pan-left': ['Schwenk', 'slow pan'],
  'pan-right': ['Schwenk', 'slow pan'],
  'tilt-up': ['Neigung', 'tilt'],
  'tilt-down': ['Neigung', 'tilt'],
  'zoom-in': ['Ranfahrt (Push-in)', 'slow push-in'],
  'zoom-out': ['Rückfahrt (Pull-out)', 'slow pull-back'],
  handheld: ['Handkamera', 'handheld camera'],
  diagonal: ['Fahrt (diagonal)', 'tracking move'],
}

/** The moves in words, those of the same word taken together, the most frequent first. */
function movesIn(language: 0 | 1, { cameraMix }: Measure): { words: string; share: number }[] {
  const shares = new Map<string, number>()
  for (const { move, share } of cameraMix) {
    const words = MOVES[move]?.[language] ?? move
    // Rounding after each addition keeps binary remainders such as that of 0.1 + 0.2 out of the
    // sums.
    shares.set(words, rounded((shares.get(words) ?? 0) + share, 2))
  }
  // Taking moves together can change the order, so they are sorted anew: pans of 0.3 left and 0.3
  // right overtake a static share of 0.4.
  return [...shares].map(([words, share]) => ({ words, share })).sort((a, b) => b.share - a.share)
}

const percent = (share: number) => Math.round(share * 100)
/**
 * Lets callers write `condition && text` and drops whatever came out blank, false or null.
 */
const listed = (...parts: (string | false | null | undefined)[]) => parts.filter(Boolean)

/** What of a film is imitated, on one line. */
export function referenceStyleLine(measure?: Measure | null): string {
  if (!measure) return ''
  const { medianShotS, cutsPerMinute, text, music } = measure
  const [camera] = movesIn(0, measure)
  return listed(
    medianShotS !== null && `Einstellungen ≈ ${medianShotS} s`,
    cutsPerMinute !== null && `${cutsPerMinute} Schnitte/min`,
    camera && `Kamera meist ${camera.words}`,
    text && `Text im Bild ${text.placement ?? ''}`.trim(),
    music && `${music.tempoBpm} BPM`,
  ).join(' · ')
}

function shotLengths({ shotSeconds, medianShotS }: Measure): string {
  // Must come before the extremes are taken, since `Math.min()` without arguments gives Infinity.
  if (shotSeconds.length === 0) return ''
  const opening = medianShotS === null ? '' : `Median ${medianShotS} s, `
  return `${opening}kürzeste ${Math.min(...shotSeconds)} s, längste ${Math.max(...shotSeconds)} s (${shotSeconds.length} Einstellungen)`
}

/**
 * Both limits are exclusive: 0.15 and -0.15 are still `neutral`.
 */
const warmthWord = (warmth: number) => (warmth > 0.15 ? 'warm' : warmth < -0.15 ? 'kühl' : 'neutral')

function onScreenText({ text }: Measure): string {
  if (!text) return 'kein Text im Bild'
  const [sample] = text.samples
  const example = sample ? ` (z. B. „${sample}“)` : ''
  return `${text.perMinute ?? text.events} Texteinblendungen pro Minute, meist ${text.placement ?? '—'}${example}`
}

/** The same for the facts of a project, in German. */
export function cameraAndEditingFromStyle(
  measure?: Measure | null,
  { referenceName = '' }: { referenceName?: string } = {},
) {
  if (!measure) return null
  const { medianShotS, cutsPerMinute, grade, brightness, contrast, warmth, music } = measure
  const cameraMoves = movesIn(0, measure)
    .slice(0, 4)
    .map(({ words, share }) => `${words} ${percent(share)} %`)
    .join(', ')
  const cutRhythm = cutsPerMinute === null ? '' : `${cutsPerMinute} Schnitte pro Minute`
  // The numbers travel along in `measured`, so a reader of these facts isn't bound to the rounded
  // wording.
  return {
    summary: listed(
      medianShotS !== null && `Einstellungen meist ${medianShotS} s`,
      cutRhythm,
      cameraMoves && `Kamera: ${cameraMoves}`,
    ).join('; '),
    cameraMoves,
    shotLengths: shotLengths(measure),
    cutRhythm,
    colour: listed(
      grade,
      brightness !== null && `Helligkeit ${Math.round(brightness)}`,
      contrast !== null && `Kontrast ${Math.round(contrast)}`,
      warmth !== null && warmthWord(warmth),
    ).join(', '),
    onScreenText: onScreenText(measure),
    music: music
      ? listed(`${music.tempoBpm} BPM`, music.key, music.sections !== null && `${music.sections} Teile`).join(
          ', ',
        )
      : '',
    source: referenceName ? `gemessen aus der Referenz „${referenceName}“` : 'gemessen aus der Referenz',
    measured: measure,
  }
}

/** A look whose camera moves as in the reference film. */
export function withReferenceCamera(style: StyleBible, measure?: Measure | null): StyleBible {
  if (!measure) return style
  // Moves under a tenth of the time are ignored and at most three are named, to keep the sentence
  // to what marks the film.
  const moves = movesIn(1, measure)
    .filter(({ share }) => share >= 0.1)
    .slice(0, 3)
    .map(({ words, share }) => `${words} (${percent(share)}%)`)
  // The same measure gives the same sentence, which is how a style that already contains it is
  // recognised and not extended twice. If neither part exists the sentence is empty, and as any
  // string includes the empty one, the style comes back unchanged.
  const sentence = listed(
    moves.length > 0 && `Camera like the reference: mostly ${moves.join(', ')}`,
    measure.medianShotS !== null && `shots about ${measure.medianShotS}s long`,
  ).join('; ')
  // The look of a series has it from the episode before.
  if (style.camera.includes(sentence)) return style
  return { ...style, camera: listed(style.camera, `${sentence}.`).join(' ') }
}

/**
 * `\b` doesn't take ä or ß for word characters, so the borders are checked with `\p{L}` instead.
 * The inner group makes them hold for each alternative, even one that contains `|` itself.
 */
const bounded = (...alternatives: string[]) =>
  new RegExp(`(?<!\\p{L})(?:${alternatives.join('|')})(?!\\p{L})`, 'iu')

/**
 * A piece of pattern to be set into others, hence the outer group and the doubled backslashes. The
 * free start admits compounds such as `Knetanimation`, the optional tail `Zeichentrickserie`.
 */
const DRAWN =
  '(?:\\p{L}*(?:zeichentrick|animation|trickfilm|aquarell|ölgemälde|gemälde|malerei|bleistift|skizze)|anime|manga|cartoons?|comics?|lego|stop-?motion|claymation|pixel-?art|watercolou?r|oil painting|sketch|3d)(?:-?(?:film|serie|stil|style))?'
/** "Im Stil von" these keeps the look. */
const ITSELF = `(?:(?!(?:über|als|für|mit|about|as|for|with) )\\p{L}+ ){0,3}(?:${[
  'referenz|reference|vorlage|original|video|film|clip|trailer|beispiel|example|anhang|bild|angehängt|attached',
  '(?:(?:werbe|musik|image|produkt|youtube|insta)-?)?(?:(?:video|film|clip|spot|reel|tiktok|short|vlog|ad|commercial|kanal)s?|werbung|serie|folge|episode|doku|quelle|source|oben|above)(?!\\p{L})',
].join('|')})`
/**
 * A phrase like `im Stil von` counts unless `ITSELF` follows. That allows up to three words before
 * the film is named, so `im Stil von diesem Clip` keeps the look. `Im Stil von Picasso als Film`
 * asks for another, because `als` may not be one of those words. Black and white without `in` or
 * `als` counts only if it fills the clause, apart from a `bitte`.
 */
const OWN_LOOK = bounded(
  'ander(?:er|en|em|e) (?:look|stil)',
  'anders aussehen',
  'nicht wie (?:die|das) (?:vorlage|referenz)',
  'eigene[mnr]? (?:look|stil)',
  '(?:different|own) (?:look|style)',
  'not like the reference',
  `(?:als|as)(?: eine?n?| an?)? (?:[\\p{L}\\d]+[- ])?${DRAWN}`,
  `im (?:stil (?:von|eines|einer|der|des) )?(?:\\p{L}+ )?${DRAWN}`,
  `in (?:an? |the )?${DRAWN}(?: style)?`,
  `im (?:stil|look) (?:von|vom|der|des|eine[rs])(?! ${ITSELF})`,
  `in the (?:style|look) of(?! ${ITSELF})`,
  '(?:pixar|disney|ghibli|noir|retro|vintage|\\d0er)(?:-jahre)?[- ](?:film|stil|look|style|version)',
  `${DRAWN}[- ]?(?:film|version|fassung)?(?: daraus|-version|-fassung)`,
  `(?:make|turn) (?:it|this|that)(?: into)?(?: an?)? ${DRAWN}`,
  '(?:aber|alles|ganz|nur|but|all) (?:gezeichnet|gemalt|animiert|drawn|painted|animated)',
  '(?:als|as)(?: eine?n?| an?)? film[- ]noir',
  '(?:in|als) schwarz[- ]?wei(?:ß|ss)',
  'in black and white',
  '(?<=^ ?)schwarz[- ]?wei(?:ß|ss)(?= ?(?:bitte)?$)',
  `daraus (?:bitte )?eine?n? ${DRAWN}`,
)
/** "Nicht als Zeichentrick" keeps the look. */
const NOT_SO = bounded('nicht', 'kein(?:e[nmr]?)?', 'not', 'no')

/**
 * Much looser than `OWN_LOOK`: without word borders a part of a word is enough, and a mere mention
 * counts. `stil(?!l)` keeps `still` from matching.
 */
const OF_LOOKS = new RegExp(
  `${DRAWN}|gezeichnet|gemalt|animier|realfilm|realistisch|schwarz[- ]?wei|noir|look|stil(?!l)|drawn|painted|animated|style`,
  'iu',
)
/**
 * Meant for descriptions of a look, not for prompts. Words must stand free, so `hand-drawn`
 * matches and `withdrawn` doesn't.
 */
const DRAWN_LOOK = bounded(
  `(?:hand-?)?${DRAWN}`,
  '(?:hand-?)?drawn|drawings?|animated|illustrat(?:ed|ions?)|paintings?|cel-shad(?:ed|ing)|vector',
  'plasticine|pixel art|voxel|cut-paper|woodblock|linocut|(?:risograph|screen) print|poster|spray paint',
  'stained-glass window|blueprint|bauhaus|video ?games?|puppets?',
  'stop motion|clay figures|computer-generated|low-?poly|pixar|disney|ghibli|origami|paper ?craft|collage',
  'gouache|crayons?|ink wash|line art|story-?book|picture[- ]book|graphic novel',
)
export const isDrawnLook = (look: string): boolean => DRAWN_LOOK.test(look)

/**
 * A missing prompt is read as an empty one and speaks of no look.
 */
export const speaksOfLook = (prompt?: string | null): boolean => OF_LOOKS.test(prompt ?? '')

/** Whether a request wants another look than the reference film has; null where its words don't settle that. */
export const wantsOwnLook = (prompt?: string | null): boolean | null =>
  lastSaid(prompt, (line) => {
    // Split into clauses so that a negation reaches only its own: in `Nicht als Zeichentrick, als
    // Anime` the first is refused and the second still wished for.
    const wishes = line.split(/[,;.!?]/).flatMap((clause) => {
      // The patterns contain single spaces, so runs of whitespace have to be reduced first.
      const text = clause.replace(/\s+/g, ' ')
      const found = OWN_LOOK.exec(text)
      // Only words before the match can negate it. The `nicht` in `nicht wie die Vorlage` is part
      // of the match itself and so leaves the wish standing.
      return found ? [!NOT_SO.test(text.slice(0, found.index))] : []
    })
    // One wish that isn't negated decides the line. A line without any match gives null rather
    // than false, which leaves an earlier line's answer in force.
    return wishes.length > 0 ? wishes.includes(true) : null
  })
