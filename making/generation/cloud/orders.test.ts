import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { stubPageStorage } from '@/making/chat/storage/testing'
import type * as Voices from '@/making/voices'
import { throughHost } from '@/tests/fixtures/throughHost'

const SERVICES = [
  'fal',
  'kling',
  'runway',
  'bfl',
  'openai',
  'stability',
  'assemblyai',
  'elevenlabs',
  'heygen',
  'sync',
]
const PICTURE = 'data:image/png;base64,QUJD'
/**
 * About 5.2 million characters, which is above the 5,000,000 that the Runway client still sends
 * within the order, so this start frame takes the way through the upload.
 */
const LARGE_PICTURE = `data:image/png;base64,${'QUJD'.repeat(1_300_000)}`
const ratios = ['16:9', '9:16', '1:1', '4:3', '3:4', '21:9', '4:5']
/**
 * The shots cover a clip without a picture, one with all options, and one that leaves duration and
 * format to the defaults of the client.
 */
const shots = [
  { duration: 5 },
  { duration: 10, aspectRatio: '9:16', imageUrl: PICTURE, seed: 7 },
  { imageUrl: LARGE_PICTURE },
]

let outside: Awaited<ReturnType<typeof throughHost>>
type Clients = typeof import('.') & { voices: typeof Voices.ElevenLabsClient }
/**
 * Filled in `beforeAll`, after the table below has been read. That is why its rows hold functions
 * that receive the clients, and not finished promises.
 */
let clients: Clients
beforeAll(async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  outside = await throughHost(Object.fromEntries(SERVICES.map((service) => [service, `key of ${service}`])))
  clients = { ...(await import('.')), voices: (await import('@/making/voices')).ElevenLabsClient }
  // `photo` is declared further down, which works because this runs only when a bitmap is asked
  // for. The comparison is by identity: a copy of the photo would count as a small picture.
  const sizeOf = (file: File) =>
    file === photo ? { width: 4000, height: 3000 } : { width: 800, height: 600 }
  vi.stubGlobal('createImageBitmap', async (file: File) => ({ ...sizeOf(file), close() {} }))
  vi.stubGlobal(
    'OffscreenCanvas',
    class {
      constructor(
        private width: number,
        private height: number,
      ) {}
      getContext = () => ({ drawImage() {}, fillRect() {} })
      /** As heavy as photos are. */
      async convertToBlob({ type }: { type: string }) {
        // Bytes per pixel, so that code which watches the size of a file has something to do: the
        // photo of 4000 by 3000 weighs 24,000,000 bytes as PNG and 3,600,000 in another format.
        const bytesOfPixel = type === 'image/png' ? 2 : 0.3
        return new Blob([new Uint8Array(this.width * this.height * bytesOfPixel)], { type })
      }
    },
  )
})
afterAll(() => outside.end())
// Rotoscoping goes through `orderedOnce`, which remembers open jobs in the page's storage; a fresh
// one keeps the rows apart.
beforeEach(() => void stubPageStorage())

const image = new File(['x'], 'a.png', { type: 'image/png' })
const photo = new File(['x'], 'Handy.jpg', { type: 'image/jpeg' })
const film = new File(['film'], 'a.mp4', { type: 'video/mp4' })
const sound = new File(['sound'], 'a.wav', { type: 'audio/wav' })
const text = 'Ein Boot fährt über das Meer.'
/**
 * 30 characters times 60 make 1,800, more than the 1,000 that the Runway client lets through, so
 * its shortening is exercised too.
 */
const LONG = `${text} `.repeat(60)

it.each<[string, (all: Clients) => Promise<unknown>[]]>([
  ['Seedance', ({ fal }) => shots.map((shot) => fal.generateVideoWithPolling(text, shot))],
  ['Kling', ({ kling }) => shots.map((shot) => kling.generateVideoWithPolling(text, shot))],
  [
    'Runway',
    ({ runway }) => [
      ...shots.map((shot) => runway.generateVideoWithPolling(LONG, shot)),
      runway.generateImage(text),
    ],
  ],
  ['Runway without words', ({ runway }) => [runway.generateVideoWithPolling('', { imageUrl: PICTURE })]],
  ['tools that change films', ({ runwayTools }) => [runwayTools.rotoscopeVideo(film, 'the dog')]],
  [
    'Black Forest Labs',
    ({ generateStillById, createDefaultImageClients }) =>
      ['bfl:flux-2-max', 'bfl:flux-pro-1.1', 'bfl:flux-pro-1.1-ultra'].flatMap((id) =>
        ratios.map(async (aspectRatio) => {
          // One reference has a label and one has none, so both forms pass through each of the 21
          // combinations of three models and seven formats.
          const references = [{ base64: 'QUJD', label: 'Mia' }, { base64: 'QUJD' }]
          const still = { prompt: text, aspectRatio, references, clients: await createDefaultImageClients() }
          return generateStillById(id, still)
        }),
      ),
  ],
  [
    'pictures of OpenAI',
    ({ generateStillById, createDefaultImageClients }) =>
      ratios.flatMap((aspectRatio) =>
        [[], [{ base64: 'QUJD', label: 'Mia' }]].map(async (references) => {
          // Seven formats, each without and with a reference, make 14 orders, since a picture with
          // references may be ordered in another way than one from words alone.
          const still = { prompt: text, aspectRatio, references, clients: await createDefaultImageClients() }
          return generateStillById('openai:gpt-image-2.6-sunburst', still)
        }),
      ),
  ],
  [
    'words of OpenAI',
    ({ openai }) => [
      openai.textToSpeech(text),
      openai.textToSpeech(text, { instructions: 'Ruhig' }),
      openai.speechToText(sound, { language: 'de' }),
      openai.analyzeImage(PICTURE),
      openai.analyzeVideo([PICTURE], [0]),
      openai.chat([{ role: 'user', content: text }]),
    ],
  ],
  [
    'Stability',
    ({ stability, upscaler }) => [
      ...ratios.map((aspectRatio) => stability.generateImage(text, { aspectRatio })),
      stability.generateImage(text, { negativePrompt: 'Boot', seed: 3 }),
      stability.imageToImage(image, text),
      stability.inpaint(image, null, text),
      stability.outpaint(image, { left: 100, up: 20 }),
      stability.erase(image, image),
      stability.erase(photo, image),
      stability.searchAndReplace(image, 'Boot', 'Insel'),
      stability.removeBackground(image),
      stability.sketchToImage(image, text, { controlStrength: 0.7 }),
      upscaler.upscaleImage(image),
      upscaler.upscaleImage(image, { creative: true, creativity: 0.3 }),
    ],
  ],
  [
    'ElevenLabs',
    ({ voices }) => [
      voices.generateSpeech(text, { languageCode: 'de-DE' }),
      voices.generateSpeech(text, { modelId: 'eleven_multilingual_v2', previousText: text }),
      voices.generateSpeechWithTimestamps(text),
      voices.speechToText(sound, { language: 'de' }),
      voices.getSubscription(),
      voices.generateSoundEffect('Wellen', { duration: 45 }),
      voices.designVoice('Eine ruhige, tiefe Stimme'),
      voices.isolateAudio(sound),
      voices.speechToSpeech(sound, 'anna'),
      voices.dub(sound, 'en', { name: 'Film' }),
      voices.generateMusic('Ruhig', { duration: 1 }),
      voices.cloneVoice('Ich', [sound]),
      voices.separateStems(sound, { stems: 2 }),
      voices.getVoices(),
    ],
  ],
  ['AssemblyAI', ({ assemblyai }) => [assemblyai.transcribeWithAssemblyAI(sound)]],
  [
    'HeyGen',
    ({ heygen }) => [
      heygen.getAvatars().then(async ([avatar]) => {
        // The order needs ids that the service itself lists, so avatars and voices are fetched
        // first. An empty list would fail here and end the order with an error.
        const [voice] = await heygen.getVoices()
        const order = { text, avatarId: avatar!.id, voiceId: voice!.id }
        return heygen.waitForAvatar(await heygen.createAvatarVideo(order))
      }),
      heygen
        .uploadHeyGenAsset(film)
        .then((address) => heygen.orderTranslation(address, 'en', 'Film'))
        .then((id) => heygen.waitForTranslation(id)),
    ],
  ],
  [
    'Sync.so',
    ({ sync }) => [sync.lipSyncVideo(film, sound), sync.lipSyncVideo(film, sound, { syncMode: 'loop' })],
  ],
  [
    'Cloudinary',
    ({ cloudinary }) => [
      cloudinary.compressVideo(film, { preset: 'email' }),
      cloudinary.generateThumbnail(film, { style: 'clean' }),
    ],
  ],
])('%s takes every order as it leaves the host', async (_, orders) => {
  const results = await Promise.all(orders(clients).map((order) => outside.ended(order)))
  // Comparing the errors themselves with an empty list, and not just their number, makes a failing
  // row show what went wrong.
  expect(results.filter((result) => result instanceof Error)).toEqual([])
})
