/** Services that the program asks for something. Who adds one names it here: then the settings take its key. */
const ASKED: ReadonlySet<string> = new Set([
  'assemblyai',
  'bfl',
  'elevenlabs',
  'fal',
  'freesound',
  'giphy',
  'heygen',
  'huggingface',
  'jamendo',
  'kling',
  'openai',
  'pexels',
  'pixabay',
  'pollinations',
  'runway',
  'stability',
  'sync',
])

export const isAsked = (service: string | undefined) => service !== undefined && ASKED.has(service)
