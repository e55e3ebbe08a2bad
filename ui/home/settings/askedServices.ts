/** Services that the program asks for something. Who adds one names it here: then the settings take its key. */
const ASKED: ReadonlySet<string> = new Set([
  'bfl',
  'fal',
  'freesound',
  'giphy',
  'jamendo',
  'kling',
  'openai',
  'pexels',
  'pixabay',
  'pollinations',
  'runway',
  'stability',
])

export const isAsked = (service: string | undefined) => service !== undefined && ASKED.has(service)
