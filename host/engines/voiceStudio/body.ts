/** One of its engines speaks these, and knows them by their English names. */
const QWEN_LANGUAGES = 'zh en ja ko de fr ru pt es it'.split(' ')

export interface StudioLine {
  text?: string
  voice?: string
  engine?: string
  language?: string
  speed?: number
  seed?: number
}

export function languageIdFor(language = '', engine = ''): string | undefined {
  const [code] = language.trim().toLowerCase().replace('_', '-').split('-')
  const name = engine.toLowerCase()
  // Each of these voices speaks one language anyway.
  if (!code || name === 'kokoro') return undefined
  if (name !== 'qwen') return code
  return QWEN_LANGUAGES.includes(code)
    ? new Intl.DisplayNames('en', { type: 'language' }).of(code)
    : undefined
}

export function synthBody({ text, voice, engine, language, speed, seed }: StudioLine) {
  const languageId = languageIdFor(language, engine)
  const hasSpeed = speed !== undefined && Number.isFinite(speed) && speed > 0 && speed !== 1
  const hasSeed = seed !== undefined && seed !== null && Number.isFinite(seed) && seed >= 0
  return {
    text,
    speakers: [{ name: 'Speaker 1', voice: voice ?? '' }],
    // Its own store of takes takes no notice of the speed.
    force_regenerate: true,
    ...(engine && { engine }),
    ...(languageId && { language_id: languageId }),
    ...(hasSpeed && { speed: Math.min(4, Math.max(0.25, speed)) }),
    ...(hasSeed && { seed: Math.floor(seed) }),
  }
}
