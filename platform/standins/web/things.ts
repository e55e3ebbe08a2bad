/** What the world of the tests consists of. Each thing has a colour, by which its pictures are told apart. */
export interface Thing {
  title: string
  /** The article's beginning, by language. */
  text: { en: string; de?: string }
  colour: string
  /** Sold under this name. */
  brand?: string
  /** The article only lists what the word may mean. */
  isAmbiguous?: boolean
}

export const THINGS: readonly Thing[] = [
  {
    title: 'Eiffel Tower',
    text: {
      en: 'The Eiffel Tower is a lattice tower in Paris. It was built in 1889. It is 330 metres tall.',
      de: 'Der Eiffelturm ist ein Turm aus Eisen in Paris. Er wurde 1889 gebaut.',
    },
    colour: '#a0622d',
  },
  {
    title: 'Bicycle',
    text: { en: 'A bicycle is a vehicle with two wheels. It is moved by pedals.' },
    colour: '#1f8fd6',
  },
  {
    title: 'Bianchi Oltre',
    text: { en: 'The Bianchi Oltre is a racing bicycle. It is made of carbon.' },
    colour: '#30d0b0',
  },
  {
    title: 'Fisherman',
    text: { en: 'A fisherman is someone who catches fish. It is an old occupation.' },
    colour: '#405080',
  },
  {
    title: 'Moonpop',
    text: { en: 'Moonpop is a soft drink. It tastes of cherries.' },
    colour: '#d03050',
    brand: 'Moonpop, The Moonpop Company',
  },
  {
    title: 'Mercury',
    text: { en: 'Mercury may refer to: a planet, an element, a god.' },
    colour: '#808080',
    isAmbiguous: true,
  },
]

const wordsOf = (text: string) => text.toLowerCase().match(/[\p{L}\d]+/gu) ?? []

/** Those whose title or text has every word; titles first, as search engines do. */
export function findThings(query: string, language: 'en' | 'de' = 'en'): Thing[] {
  const wanted = wordsOf(query.replace(/\bsite:\S+/g, ''))
  const has = (text: string) => {
    const words = new Set(wordsOf(text))
    return wanted.length > 0 && wanted.every((word) => words.has(word))
  }
  const known = THINGS.filter(({ text }) => text[language])
  const byTitle = known.filter(({ title }) => has(title))
  return [...byTitle, ...known.filter((one) => !byTitle.includes(one) && has(one.text[language]!))]
}
