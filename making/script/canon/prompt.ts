import {
  deadCharacters,
  latestProjectDetails,
  lostPlacesAndObjects,
  normalizeProjectDetails,
  type ProjectDetails,
  projectDetailsForPrompt,
  renderProjectDetailsMarkdown,
} from '@/common/details'
import { withTexts } from '@/common/media'
import { germanName, getLanguage, SCRIPT_LANGUAGES } from '@/common/speech'
import { baseLanguage } from '@/common/voices'
import { shortened } from './lookup'

const speaks = (
  { code, name }: ProjectDetails['world']['language'],
  row: (typeof SCRIPT_LANGUAGES)[number],
) =>
  code
    ? baseLanguage(code) === row.id
    : [row.label, row.name, germanName(row.id)].some((known) =>
        name.toLowerCase().includes(known.toLowerCase()),
      )

/** A video in another language than the others of its folder must not be told to speak theirs. */
function inLanguage(details: ProjectDetails, language?: string): ProjectDetails {
  const { world } = details
  const usual = SCRIPT_LANGUAGES.find((row) => speaks(world.language, row))
  if (!language || !usual || usual.id === language) return details
  const own = {
    name: getLanguage(language).label,
    code: language,
    register: '',
    idioms: [],
    addressForms: '',
  }
  return { ...details, world: { ...world, language: own } }
}

/** How long each text may be, until everybody in a large folder has room, and every place. */
const SHORTER = [600, 300, 150, 80]
const [LATEST_FILMS, LATEST_EVENTS] = [10, 20]
const LONGEST = 24_000

/** All that a folder's details say, or as much as fits, with what the next video goes on from. */
export function detailsText(details: ProjectDetails): string {
  const textOf = (told: ProjectDetails) => renderProjectDetailsMarkdown(told, { images: false })
  const { episodes, chronicle } = details
  const latest = {
    ...details,
    episodes: episodes.slice(-LATEST_FILMS),
    chronicle: chronicle.slice(-LATEST_EVENTS),
  }
  const shorter = SHORTER.map((longest) => withTexts(latest, (said) => shortened(said, longest)))
  const fitting = [details, ...shorter].find((told) => textOf(told).length <= LONGEST)
  return fitting
    ? textOf(fitting)
    : `${projectDetailsForPrompt(shorter.at(-1), { maxChars: LONGEST })}\nWHAT HAPPENED LAST:\n${latestProjectDetails(details)}`
}

/** The facts of a project folder at the head of a question: what is true, and who can't come back. */
export function detailsCanonBlock(
  details: ProjectDetails | null | undefined,
  { language: spoken }: { language?: string } = {},
): string {
  if (!details) return ''
  const canon = inLanguage(normalizeProjectDetails(details), spoken)
  const { period, year, language, rules } = canon.world
  const dead = deadCharacters(canon).map(
    ({ name, status }) => name + (status.since ? ` (since episode ${status.since})` : ''),
  )
  const lost = lostPlacesAndObjects(canon).map(({ name, status }) => `${name} (${status.state})`)
  const lines = [
    "PROJECT DETAILS — the facts of this project folder. Everything in them is TRUE for this video: keep every character's look, nature, knowledge, skills and way of speaking; keep the time period, the place, the technology and the language exactly as written; continue from what has happened.",
    '- NAMES: who and what stands here is called exactly so in "entities", without a surname or a title more or less; "Hieß früher" is the name that older texts call them by. Only somebody new gets a new name. Looks that stand here are copied, in their language, and "Feste Details" are the first "anchors" of their place.',
    period && `- The story takes place in: ${period}${year && ` (${year})`}. Nothing from a later time.`,
    language.name && `- Spoken language: ${language.name}${language.register && ` — ${language.register}`}.`,
    dead.length > 0 &&
      `- DEAD — never alive or speaking again (only in a memory, a grave, a picture): ${dead.join(', ')}.`,
    lost.length > 0 && `- DESTROYED / LOST — they appear only as they are now: ${lost.join(', ')}.`,
    rules.length > 0 && `- World rules: ${rules.join(' ')}`,
  ]
  return [...lines.filter(Boolean), '', detailsText(canon)].join('\n')
}
