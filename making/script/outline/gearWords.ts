/*
 * Searches descriptions for adventurers' gear and for tools held in the hand, using fixed lists of
 * English and German words. The three exported checks share `found`, and the last one makes an
 * exception for knives that are worn.
 */
import { letterWords } from '../words/motion'

const ADVENTURE_KIT = (
  'bow bows longbow crossbow quiver arrow arrows sword swords dagger blade axe spear shield backpack ' +
  'rucksack knapsack satchel bedroll bogen köcher pfeil pfeile schwert dolch schild axt speer'
).split(' ')

const ADVENTURES = (
  'ranger rangers hunter hunters archer archers warrior warriors knight knights soldier soldiers ' +
  'guard guards mercenary thief thieves rogue adventurer adventurers explorer explorers hiker hikers ' +
  'camper campers traveller traveler pilgrim scout scouts assassin fantasy medieval dungeons dragons ' +
  'quest battle war viking vikings samurai pirate pirates expedition trek trekking wilderness ' +
  'survival roleplay rpg lotr elf elves dwarf orc jäger krieger ritter soldat abenteurer wanderer ' +
  'wanderung fantasie mittelalter schlacht krieg'
).split(' ')

const HAND_TOOLS = (
  'spoon spoons ladle bowl bowls plate plates cup cups mug glass bottle bottles jar jars knife knives ' +
  'fork forks chopsticks pan pot wok rice bread food sandwich apple pen pencil book laptop tablet ' +
  'remote hammer wrench screwdriver brush paintbrush scissors löffel kelle schüssel teller tasse ' +
  'becher flasche messer gabel stäbchen pfanne topf reis brot essen stift buch schere pinsel'
).split(' ')

const KNIVES = ['knife', 'knives', 'messer']
/**
 * Matches a place on the body, as in "knife on his belt", or a sheath or holster. The English
 * places need a word such as "the" or "his" in front.
 */
const WORN_BLADE =
  /\b(?:at|on|in)\s+(?:the|his|her|their)\s+(?:belt|hip|thigh|back|boots?)\b|sheath|holster|am gürtel|an der hüfte|im stiefel|scheide/i

/**
 * Whole words are compared, so "bowl" does not count as "bow". Inflected forms are found only if
 * they are listed, and hits come back in the order of the list, not of the text.
 */
const found = (text: string, list: readonly string[]) => {
  const words = new Set(letterWords(text))
  return list.filter((word) => words.has(word))
}

/** What belongs to adventurers and turns up on people who only cook soup. */
export const adventureKitIn = (text: string): string[] => found(text, ADVENTURE_KIT)

/**
 * A piece of kit is enough by itself: "sword" gives true even where no knight is named. A text in
 * which `adventureKitIn` finds something therefore passes here as well.
 */
export const kitBelongsIn = (text: string): boolean =>
  found(text, [...ADVENTURE_KIT, ...ADVENTURES]).length > 0

/** Things that are used, not worn; a blade at the belt is worn. */
export const handToolsIn = (text: string): string[] =>
  found(text, HAND_TOOLS).filter((word) => !KNIVES.includes(word) || !WORN_BLADE.test(text))
