/*
 * Holds the writing instructions for each kind of video and puts them together for one kind and
 * one language. `writingVoiceFor` picks an entry, works the sample in the fitting language into
 * the voice text, and adds to the rules what applies to factual kinds and to the spoken language.
 * The result is three plain strings. The tables are only read, so the same kind and language give
 * the same text each time.
 */
import { SCRIPT_TYPE_EXTRAS } from './roles'
import type { WritingVoice } from './types'

/**
 * The sample is kept apart from the texts because only one of its two languages is used per call.
 * It does not come back as a field of its own: `writingVoiceFor` folds it into `voice`, so users
 * of the result see a plain `WritingVoice`.
 */
interface VoiceEntry extends WritingVoice {
  /** Two sentences of another film in this voice. */
  sample: { de: string; en: string }
}

/**
 * The keys are video types. `explain` must stay, because it is the fallback for ids without an
 * entry and the type would not report its absence. The `shape` texts follow the same course as the
 * spines: `lesson` starts with the common belief and ends with a case solved alone, just as its
 * spine runs misconception, steps, transfer. Change one and the other has to follow, or the two
 * ask for different films. The samples of `story` and `series` use the same key and coffee, once
 * told and once as dialogue, which shows the difference in voice.
 */
export const WRITING_VOICES: Readonly<Record<string, VoiceEntry>> = {
  story: {
    voice:
      'somebody who was there and is in no hurry to say how it ends. One tense for the whole story. Plain words, exact verbs.',
    shape:
      'Open in the middle of a moment, not with the weather. Let the want be seen before it is named. Turn once, hard. Stop on a picture; the viewer finishes the thought.',
    rules:
      'People have names and hands: a feeling is what somebody does, never an adjective. At most one comparison in a paragraph. No moral, no "little did she know", no "everything would change".',
    sample: {
      de: 'Als Jonna den Schlüssel umdrehte, war das Haus schon leer. Auf dem Tisch stand noch der Kaffee, halb getrunken und warm.',
      en: 'By the time Jonna turned the key, the house was empty. The coffee on the table was half drunk, and still warm.',
    },
  },
  series: {
    voice:
      'people in a hurry, each with something to lose. Half of what matters is not said. They interrupt, dodge, answer another question than the one that was asked, and are funny without knowing it.',
    shape:
      'Every scene begins late and ends early. Somebody wants something from somebody, and leaves with something else.',
    rules:
      'Lines are short: one breath, often a few words. Everybody has a way of talking of their own. No greetings, no names in every line, no explaining of feelings, no sentence that sums up the scene.',
    sample: {
      de: '„Du hast den Schlüssel noch.“ — „Welchen?“ — „Jonna. Den Schlüssel.“ — „Der Kaffee ist übrigens kalt.“',
      en: '"You still have the key." "Which key?" "Jonna. The key." "The coffee\'s cold, by the way."',
    },
  },
  doc: {
    voice:
      'calm, exact, a little dry. It knows more than it says and never raises itself above the people it shows.',
    shape:
      'The claim stands early and plainly. Then evidence upon evidence, each one harder to explain away than the last. Close on what it means now, in one sentence that could not have stood at the beginning.',
    rules:
      'State what is; no questions to the viewer, no "imagine". A number gets something to hold it against. Never describe what the picture shows anyway: say what one cannot see in it.',
    sample: {
      de: 'Die Brücke trägt seit 1911 jeden Zug nach Norden. Berechnet hat sie niemand — der Baumeister ging nach Gefühl, und er behielt recht.',
      en: 'Every train to the north has crossed this bridge since 1911. Nobody ever calculated it. The builder went by feel, and he was right.',
    },
  },
  naturedoc: {
    voice:
      'quiet and close, as one speaks in a hide. In love with the creature, and honest about what its day costs.',
    shape:
      'First what is at stake, then what it tries. Hold back whether it works for as long as the film allows. Afterwards one breath, and what this day decides.',
    rules:
      'Present tense. The animal has a task, not a character: no "cheeky", no "proud mother". One fact at a time, exactly when its behaviour raises the question. Leave sentences so short that the picture can answer.',
    sample: {
      de: 'Der Fuchs hört die Maus unter sechzig Zentimetern Schnee. Er hat einen Sprung, dann weiß sie Bescheid.',
      en: 'The fox can hear the mouse through two feet of snow. He has one jump. After that, she knows.',
    },
  },
  lesson: {
    voice:
      'a teacher who likes this class. Patient, concrete, with a bit of mischief when a wrong idea is about to fall over.',
    shape:
      'Start with what everybody believes and let it fail on a real case. Then step by step, each on the shoulders of the one before. At the end the viewer solves one alone: ask it, leave a moment, answer it.',
    rules:
      'One new idea in a sentence. First the thing, then its name. No term that is not shown at once. Never "simply", "obviously" or "as we all know".',
    sample: {
      de: 'Du wirfst eine Feder und einen Stein vom Turm. Der Stein gewinnt — aber nicht, weil er schwerer ist.',
      en: "You drop a feather and a stone from a tower. The stone wins, but not because it's heavier.",
    },
  },
  explain: {
    voice:
      'a clever friend at the kitchen table. Curious, quick, never lecturing, and just as surprised as you are.',
    shape:
      'Begin with the question as somebody would really ask it. Then cause, effect, cause, effect; each sentence makes the next one necessary. Come back to the question at the end and answer it in one sentence.',
    rules:
      'Everything stands on the way to the answer, also what is fascinating. A number only with something one knows from home. No summary of what was just said.',
    sample: {
      de: 'Warum riecht es nach Regen, bevor der erste Tropfen fällt? Weil der Wind ihn verrät.',
      en: 'Why can you smell rain before the first drop falls? Because the wind tells on it.',
    },
  },
  advert: {
    voice:
      'confident and brief, somebody who has used the thing and is not paid by the word. Warm enough to like, short enough to remember.',
    shape:
      'The first sentence stops the thumb. The name falls in the first or second one. One promise, one proof that can be seen. The last sentence says what to do, with the name in it.',
    rules:
      'Twelve words in a sentence at most, many have five. No superlatives, no "innovative", no "for all your needs". Claim nothing that the request does not say: no invented tests, prices, awards or customers.',
    sample: {
      de: 'Dein Rad steht im Keller, weil der Schlauch platt ist? Zwei Minuten, ein Griff. Flickfix drauf und los.',
      en: 'Is your bike in the cellar because of one flat tyre? Two minutes, one hand. Flickfix on, and off you go.',
    },
  },
  vlog: {
    voice:
      'the person themselves, talking while doing something else. Half sentences are fine, opinions are better. Funny by accident.',
    shape:
      'Say hello with the plan and why it is a bit mad. Then it goes differently. Keep the best moment short and mean it. Finish with what you would tell a friend tonight.',
    rules:
      'First person, now. React to what is in front of you instead of introducing it. No "hey guys", no "don\'t forget to subscribe", no "what a journey".',
    sample: {
      de: 'Also, es schneit, ich hab Turnschuhe an, und der Gipfel ist noch da oben. Meine Schwester hat gelacht. Sie kennt mich.',
      en: "So it's snowing, I'm in trainers, and the summit's still up there. My sister laughed. She knows me.",
    },
  },
  news: {
    voice:
      'level, clear, fast enough. The same tone for good news and bad; the weight lies in the order, not in the words.',
    shape:
      'The first sentence is the news. Then how it came about and who says so. Then what it means for the people concerned, and what is still open.',
    rules:
      'Who, what, where in the first two sentences. Claims have a speaker. No adjectives that judge, no speculation, no invented names, numbers or quotations: what the request does not give is left out.',
    sample: {
      de: 'Die Fähre nach Amrum fährt ab Montag wieder. Nach Angaben der Reederei ist der Schaden am Anleger behoben.',
      en: 'The ferry to Amrum is running again from Monday. The operator says the damage to the pier has been repaired.',
    },
  },
  travel: {
    voice: 'a travelling companion who walks half a step ahead. Unhurried, all senses awake, no brochure.',
    shape:
      'Begin with the pull. At each stop first the arrival, then the one thing that exists only there. Leave before it gets long. On the way home something small stays in the pocket.',
    rules:
      'Smell, sound, taste and touch before looks. A place is not "breathtaking", "hidden" or "a must". Names of streets, dishes and people only where they are sure.',
    sample: {
      de: 'Du hörst den Hafen, bevor du ihn siehst. Dann riecht es nach Diesel und gebratenen Sardinen, und du weißt, wo du heute isst.',
      en: "You hear the harbour before you see it. Then it smells of diesel and fried sardines, and you know where you're eating tonight.",
    },
  },
}

/** A model rather invents a number than leaves it out. */
export const ONLY_FACTS =
  'Everything is true: no invented numbers, studies, names or quotations. A plain fact that is sure beats a striking one that is not.'

/** What makes a text sound written in that language and not translated into it. */
const SPOKEN: Readonly<Record<string, string>> = {
  de: 'Schreib Deutsch, das man spricht: Verben statt Hauptwörter auf „-ung“, Hauptsätze, die Sache vor ihrem Namen. Wer angesprochen wird, ist „du“. Keine übersetzten Wendungen („macht Sinn“, „am Ende des Tages“), kein „Tauchen wir ein“, kein „Doch damit nicht genug“, kein „Wusstest du schon“.',
  en: 'Write English that is spoken: contractions, short words, the thing before its name. No "dive in", no "delve", no "in a world where", no "but that\'s not all", no "did you know".',
}

/** How the words of a kind of video are written, with what matters in their language. */
export function writingVoiceFor(typeId?: string | null, language?: string | null): WritingVoice {
  // A missing or unknown type takes the voice, shape and rules of `explain`. Only the entry is
  // replaced, not the id: the factual lookup further down still uses what the caller passed, so an
  // unknown kind does not pick up the factual rule by way of `explain`.
  const entry = WRITING_VOICES[typeId ?? ''] ?? WRITING_VOICES.explain!
  // Only the exact code "de" selects the German sample; any other value, null included, gets the
  // English one. The sample shows a tone, so it can serve a text in a third language too. With
  // "fr", for instance, the model sees the English sentences.
  const sample = entry.sample[language === 'de' ? 'de' : 'en']
  // Up to three parts, from the particular to the general: the rules of the kind, the demand for
  // facts, the habits of the language. The last two can come out as false or undefined and are
  // filtered before joining. A factual kind in "en" gets all three; a kind without the flag in
  // "fr" gets only its own rules, since `SPOKEN` has no French entry. `news` and `advert` forbid
  // inventions in their own rules as well, whatever the flag says.
  const rules = [
    entry.rules,
    SCRIPT_TYPE_EXTRAS[typeId ?? '']?.isFactual && ONLY_FACTS,
    SPOKEN[language ?? ''],
  ]
  // The remark in brackets tells the model that the sample belongs to another film; without it,
  // names and objects from the sample could turn up in the new text. The quotation marks follow
  // the language of the sample, by the same test for "de" that chose it.
  return {
    voice: `${entry.voice} It sounds like this (another film: take the tone, not the words): ${language === 'de' ? `„${sample}“` : `"${sample}"`}`,
    shape: entry.shape,
    rules: rules.filter(Boolean).join(' '),
  }
}
