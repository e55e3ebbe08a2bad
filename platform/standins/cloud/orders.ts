/*
 * Sets out which fields an order may carry on each route, as records of checks built from pieces
 * that several routes share. The routes look up the service and path of a POST request in ORDERS,
 * take the first pattern that fits from its start, and hand the request's fields and that entry to
 * `faultIn`. The keys name no method, since other methods are not looked up, and a path that no
 * pattern fits goes unchecked.
 */
import {
  address,
  base64,
  type Check,
  type Fields,
  file,
  flag,
  inWords,
  listOf,
  number,
  oneOf,
  record,
  text,
} from './checks'

/**
 * A decimal megabyte, so `address(5 * MEGABYTE)` gets 5000000. The limits for files count in
 * powers of 1024 instead, and the two units should not be mixed.
 */
const MEGABYTE = 1_000_000
/**
 * The choices are strings and include both ends: seconds(4, 12) has length 9 and runs from '4' to
 * '12'. Without the + 1 the last one would be lost.
 */
const seconds = (from: number, to: number) =>
  oneOf(...Array.from({ length: to - from + 1 }, (_, at) => String(from + at)))
const PICTURES = /^image\/(png|jpeg|webp)$/
const picture = file(PICTURES)
/**
 * The `^` belongs to the first branch only and the `$` to the second, so 'audio/mpeg' and
 * 'video/mp4' fit by their start and 'application/octet-stream' by its end.
 */
const sound = file(/^(audio|video)\/|octet-stream$/)
/**
 * Reaches from -1 to 4294967295. The dialogue and voice design orders start at 0 and therefore
 * write out their own range.
 */
const seed = number(-1, 2 ** 32 - 1, 1)

const seedance: Fields = {
  prompt: text({ least: 0 }),
  'duration?': seconds(4, 12),
  'aspect_ratio?': oneOf('21:9', '16:9', '4:3', '1:1', '3:4', '9:16', 'auto'),
  'resolution?': oneOf('480p', '720p', '1080p'),
  'seed?': seed,
}

/**
 * Holds no prompt, because the two routes differ: text2video adds `prompt`, image2video adds
 * `prompt?` with a least length of 0. The keys are different strings, so a prompt put here would
 * stay beside the other one after the spread.
 */
const kling: Fields = {
  model_name: oneOf('kling-v2-master'),
  'aspect_ratio?': oneOf('16:9', '9:16', '1:1', '4:3', '3:2'),
  'duration?': oneOf('5', '10'),
  'mode?': oneOf('std', 'pro'),
}

/**
 * The duration is a number from 2 to 10 here, unlike the strings that `seedance` and `kling` list.
 * The image route takes these same fields and adds its picture.
 */
const gen45: Fields = {
  model: oneOf('gen4.5'),
  promptText: text({ most: 1000 }),
  duration: number(2, 10, 1),
  ratio: oneOf('1280:720', '720:1280'),
}

const flux: Fields = { prompt: text(), 'seed?': seed }
/**
 * Kept apart from `flux` because the ultra route takes an aspect ratio in place of a width and
 * height. With steps of 32, 1024 fits and 1000 does not.
 */
const fluxSize: Fields = { 'width?': number(256, 1440, 32), 'height?': number(256, 1440, 32) }

const GPT_IMAGES = oneOf('gpt-image-2.6-sunburst', 'gpt-image-2.6-flare')
/** In steps of 16, neither too small nor too large nor too narrow. */
const imageSize: Check = (value) => {
  // '1024x1536' becomes 1024 and 1536. Text that is no number becomes NaN and fails the test for
  // steps of 16, and a lone '1024' leaves the height at 0, which fails the limits below.
  // '3840x2160' has exactly the largest area allowed, while '2048x512' is refused because its long
  // side is more than three times the short one.
  const [width = 0, height = 0] = String(value).split('x').map(Number)
  const isFitting =
    width % 16 === 0 &&
    height % 16 === 0 &&
    Math.max(width, height) <= Math.min(3840, 3 * Math.min(width, height)) &&
    width * height >= 655_360 &&
    width * height <= 8_294_400
  // Null means that the value fits; a string is the message of the fault, which the service's own
  // refusal then carries.
  return isFitting ? null : `Invalid size '${value}'.`
}
const gptImage: Fields = { model: GPT_IMAGES, prompt: text({ most: 32_000 }), 'size?': imageSize }

/**
 * Routes that take files get their fields from a form, where plain values are strings, so number
 * checks are wrapped in `inWords` there. The same holds for `n`, which is a plain number when
 * images are generated and wrapped when they are edited.
 */
const stability: Fields = { 'output_format?': oneOf('png', 'jpeg', 'webp'), 'seed?': inWords(seed) }
/**
 * The power is taken first, so the limit is 10 * 1048576 = 10485760 bytes. Every route that
 * spreads this also needs an `image`, whereas sd3 spreads `stability` alone and lists its own
 * `image?`.
 */
const changed: Fields = { ...stability, image: file(PICTURES, 10 * 2 ** 20) }
/**
 * The outpaint route does not spread this: it lists `prompt?`, and the `prompt` from here would
 * remain beside it as a second key.
 */
const words = { prompt: text({ most: 10_000 }), 'negative_prompt?': text({ most: 10_000 }) }
const side = inWords(number(0, 2000, 1))

/**
 * The voice settings are a nested record, which only a JSON body can deliver. The speech-to-speech
 * order carries a file, comes as a form, and so takes its settings as text.
 */
const speech: Fields = {
  text: text(),
  'model_id?': text(),
  'voice_settings?': record({
    'stability?': number(0, 1),
    'similarity_boost?': number(0, 1),
    'style?': number(0, 1),
    'use_speaker_boost?': flag,
  }),
  'previous_text?': text(),
  'next_text?': text(),
}
/**
 * Stability is one of three levels here, not a range as in `speech`: 0.3 fits there but not here.
 */
const dialogue: Fields = {
  inputs: listOf(record({ text: text(), voice_id: text() })),
  'model_id?': text(),
  'settings?': record({ 'stability?': oneOf(0, 0.5, 1) }),
  'language_code?': text({ most: 3 }),
  'seed?': number(0, 2 ** 32 - 1, 1),
}

/**
 * The content of a message passes whatever it is, so both plain text and a list of parts can be
 * sent; only the role is checked.
 */
const chat: Fields = {
  model: text(),
  messages: listOf(record({ role: oneOf('system', 'user', 'assistant'), content: () => null })),
  'max_tokens?': number(1, 1e6, 1),
  'temperature?': number(0, 2),
}

/** What may be ordered, by service, method and path: names, kinds and limits as the services' own clients have them. */
export const ORDERS: Readonly<Record<string, Fields>> = {
  'fal .*/seedance/v1.5/pro/text-to-video$': seedance,
  'fal .*/seedance/v1.5/pro/image-to-video$': { ...seedance, image_url: address() },

  'kling .*/videos/text2video$': { ...kling, prompt: text({ most: 2500 }) },
  'kling .*/videos/image2video$': {
    ...kling,
    'prompt?': text({ least: 0, most: 2500 }),
    // Either form will do. If `base64` finds no fault, its null ends the expression; otherwise the
    // result of `address()` decides, so a value that is neither gets the message about the
    // address.
    image: (value) => base64(value) && address()(value),
  },

  'runway .*/v1/uploads$': { filename: text(), type: oneOf('ephemeral') },
  'runway .*/v1/text_to_video$': gen45,
  'runway .*/v1/image_to_video$': { ...gen45, promptImage: address(5 * MEGABYTE) },
  'runway .*/v1/video_to_video$': {
    model: oneOf('aleph2'),
    videoUri: address(5 * MEGABYTE),
    'promptText?': text(),
  },
  'runway .*/v1/text_to_image$': {
    model: oneOf('gen4_image'),
    promptText: text({ most: 1000 }),
    ratio: oneOf('1280:720', '720:1280'),
  },

  'bfl .*/v1/flux-pro-1.1$': { ...flux, ...fluxSize, 'image_prompt?': base64 },
  'bfl .*/v1/flux-pro-1.1-ultra$': { ...flux, 'aspect_ratio?': text(), 'image_prompt?': base64 },
  'bfl .*/v1/flux-2-max$': {
    ...flux,
    ...fluxSize,
    'input_image?': base64,
    'input_image_2?': base64,
    'input_image_3?': base64,
    'input_image_4?': base64,
  },

  'openai .*/v1/images/generations$': {
    ...gptImage,
    'n?': number(1, 10, 1),
    'quality?': oneOf('low', 'medium', 'high', 'xhigh', 'max', 'auto'),
  },
  'openai .*/v1/images/edits$': { ...gptImage, 'n?': inWords(number(1, 10, 1)), 'image[]': picture },
  'openai .*/v1/audio/speech$': {
    input: text({ most: 4096 }),
    model: oneOf('tts-1', 'tts-1-hd', 'gpt-4o-mini-tts'),
    voice: text(),
    'speed?': number(0.25, 4),
    'response_format?': oneOf('mp3', 'opus', 'aac', 'flac', 'wav', 'pcm'),
    'instructions?': text(),
  },
  'openai .*/v1/audio/transcriptions$': {
    file: sound,
    model: oneOf('whisper-1'),
    'response_format?': oneOf('json', 'text', 'srt', 'verbose_json', 'vtt'),
    'language?': text({ most: 2 }),
    'timestamp_granularities[]?': oneOf('word', 'segment'),
  },
  'openai .*/v1/chat/completions$': chat,

  'stability .*/generate/sd3$': {
    ...stability,
    ...words,
    'mode?': oneOf('text-to-image', 'image-to-image'),
    'aspect_ratio?': oneOf('16:9', '1:1', '21:9', '2:3', '3:2', '4:5', '5:4', '9:16', '9:21'),
    'image?': picture,
    'strength?': inWords(number(0, 1)),
  },
  'stability .*/edit/inpaint$': { ...changed, ...words, 'mask?': picture },
  'stability .*/edit/erase$': { ...changed, 'mask?': picture },
  'stability .*/edit/outpaint$': {
    ...changed,
    'left?': side,
    'right?': side,
    'up?': side,
    'down?': side,
    'prompt?': text(),
    'creativity?': inWords(number(0, 1)),
  },
  'stability .*/edit/search-and-replace$': { ...changed, ...words, search_prompt: text() },
  'stability .*/edit/remove-background$': changed,
  'stability .*/control/sketch$': { ...changed, ...words, 'control_strength?': inWords(number(0, 1)) },
  'stability .*/upscale/conservative$': { ...changed, ...words, 'creativity?': inWords(number(0, 0.5)) },
  'stability .*/upscale/creative$': { ...changed, ...words, 'creativity?': inWords(number(0, 0.5)) },

  'assemblyai .*/v2/transcript$': {
    audio_url: address(),
    'speech_models?': listOf(text()),
    'language_code?': text(),
    'summary_type?': oneOf('bullets', 'bullets_verbose', 'gist', 'headline', 'paragraph'),
    ...Object.fromEntries(
      [
        'language_detection',
        'speaker_labels',
        'auto_chapters',
        'content_safety',
        'iab_categories',
        'sentiment_analysis',
        'entity_detection',
        'auto_highlights',
        'summarization',
      ].map((name) => [`${name}?`, flag]),
    ),
  },

  'elevenlabs .*/v1/text-to-speech/[^/]+(/with-timestamps)?$': speech,
  'elevenlabs .*/v1/text-to-dialogue(/with-timestamps)?$': dialogue,
  'elevenlabs .*/v1/text-to-voice/design$': {
    voice_description: text({ least: 20, most: 1000 }),
    'model_id?': oneOf('eleven_multilingual_ttv_v2', 'eleven_ttv_v3'),
    'text?': text({ least: 100, most: 1000 }),
    'auto_generate_text?': flag,
    'seed?': number(0, 2 ** 32 - 1, 1),
    'guidance_scale?': number(0, 100),
  },
  'elevenlabs .*/v1/text-to-voice$': {
    voice_name: text(),
    voice_description: text({ least: 20, most: 1000 }),
    generated_voice_id: text(),
  },
  'elevenlabs .*/v1/sound-generation$': {
    text: text(),
    'duration_seconds?': number(0.5, 30),
    'prompt_influence?': number(0, 1),
  },
  'elevenlabs .*/v1/music$': {
    prompt: text(),
    'music_length_ms?': number(3000, 600_000, 1),
    'force_instrumental?': flag,
  },
  'elevenlabs .*/v1/audio-isolation$': { audio: sound },
  'elevenlabs .*/v1/speech-to-speech/[^/]+$': {
    audio: sound,
    'model_id?': text(),
    'voice_settings?': text(),
  },
  'elevenlabs .*/v1/dubbing$': {
    file: sound,
    target_lang: text({ most: 5 }),
    'source_lang?': text({ most: 5 }),
    'name?': text(),
  },
  'elevenlabs .*/v1/speech-to-text$': {
    model_id: text(),
    file: sound,
    'language_code?': text({ most: 3 }),
    'tag_audio_events?': inWords(flag),
  },
  'elevenlabs .*/v1/voices/add$': {
    name: text(),
    files: sound,
    'description?': text(),
    'remove_background_noise?': inWords(flag),
  },
  'elevenlabs .*/v1/music/stem-separation$': {
    file: sound,
    'stem_variation_id?': oneOf('two_stems_v1', 'six_stems_v1'),
  },

  'heygen .*/v3/assets$': { file: sound },
  'heygen .*/v3/videos$': {
    type: oneOf('avatar'),
    avatar_id: oneOf('mara', 'own'),
    script: text(),
    voice_id: oneOf('lena', 'kate', 'own-voice'),
    'aspect_ratio?': oneOf('16:9', '9:16'),
    'resolution?': oneOf('720p', '1080p'),
    'background?': record({ type: oneOf('color'), value: text() }),
  },
  'heygen .*/v3/video-translations$': {
    video: record({ type: oneOf('url'), url: address() }),
    output_languages: listOf(text({ most: 2 })),
    'title?': text(),
  },

  'sync .*/v2/generate$': {
    model: oneOf('lipsync-2', 'lipsync-2-pro', 'react-1', 'sync-3'),
    video: file(/^video\//, 20 * 1024 ** 2),
    audio: file(/^audio\/|octet-stream$/, 20 * 1024 ** 2),
    'options?': text(),
  },

  'cloudinary .*/v1_1/[^/]+/video/upload$': {
    file: sound,
    upload_preset: text(),
    'resource_type?': oneOf('video'),
  },
}
