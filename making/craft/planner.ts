import type { CraftCatalog } from './catalog'

export const CRAFT_PLANNER_PROMPT = [
  'You help somebody who makes a video decide what their request leaves open.',
  'You get the request, what is settled already, and the lists of fonts and voices that exist.',
  'For each of the four decisions topic, voice, text_style and music say whether it is OPEN. It is open only when neither the request nor the settled facts answer it: a request that names a topic, a voice, a font or music closes that decision.',
  'For each open decision propose choices that fit THIS video, the most fitting first:',
  '- topic: 6 concrete topics or angles, each with one short sentence of what it would show.',
  '- voice: 6 ids from the voice list that fit the tone and the language of the video.',
  '- text_style: 8 ids from the font list, and a sample line of 3 to 6 words in the language of the video.',
  '- music: 6 kinds of music, each ONE plain word such as "Dramatic", "Lofi" or "Upbeat", with one short sentence why.',
  'Write questions and details in the language of the request.',
  'Answer with JSON only:',
  '{"topic":{"open":true,"question":"…","options":[{"label":"…","detail":"…"}]},"voice":{"open":true,"question":"…","ids":["…"]},"text_style":{"open":true,"question":"…","ids":["…"],"sample":"…"},"music":{"open":true,"question":"…","options":[{"label":"…","detail":"…"}]}}',
].join('\n')

interface CraftRequest {
  prompt: string
  /** Of the video; may be empty. */
  language: string
  /** English sentences. */
  settled: readonly string[]
  catalog: CraftCatalog
}

/** What the model is told of one video. */
export const craftPlannerRequest = ({ prompt, language, settled, catalog }: CraftRequest): string =>
  [
    `REQUEST: ${prompt}`,
    language ? `LANGUAGE OF THE VIDEO: ${language}` : '',
    '',
    'ALREADY SETTLED (do not ask about these):',
    ...(settled.length > 0 ? settled : ['nothing']).map((fact) => `- ${fact}`),
    '',
    'FONTS (id — name, kind):',
    ...catalog.fonts.map(({ id, name, group }) => `- ${id} — ${name}, ${group}`),
    '',
    'VOICES (id — name, gender, languages):',
    ...catalog.voices.map(
      ({ id, name, gender, languages }) =>
        `- ${id} — ${name}, ${gender || '?'}, ${languages.join('/') || '?'}`,
    ),
  ].join('\n')
