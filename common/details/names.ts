/** Somebody, something or a place; the id is a short word that a model gave, and others may have it too. */
export interface Named {
  id: string
  name: string
  /** Before somebody has renamed them. */
  formerNames?: readonly string[]
}

const ARTICLE = /^(?:the|an?|der|die|das|eine?) (?=.)/

/** As one hears it: "Aenne Mueller" is "Änne Müller", "die Backstube" is "Backstube", and "Anna-Lena" is one word. */
const heard = (name: string): string =>
  name
    .replace(/['’]|(?<=\p{L})-(?=\p{Lu})/gu, '')
    .toLowerCase()
    .replaceAll('ß', 'ss')
    .normalize('NFD')
    .replace(/\p{M}/gu, '')
    .replace(/([aou])e/g, '$1')
    .replace(/[^\p{L}\p{N}()]+/gu, ' ')
    .trim()
    .replace(ARTICLE, '')

const listOf = (names: string) => new Set(names.split(' ').map(heard))
/** The wife of "Kern" is another one. */
const HONORIFICS = listOf('herr frau fräulein mr mrs ms miss sir lady lord')
const TITLES = listOf(
  'dr doktor prof professor professorin doctor onkel tante oma opa uncle aunt grandma grandpa kommissar kommissarin ' +
    'kapitän captain könig königin king queen prinz prinzessin prince princess graf gräfin hund katze kater',
)

export const isTitle = (word: string): boolean => [HONORIFICS, TITLES].some((known) => known.has(heard(word)))

const withoutTitle = (name: string) =>
  TITLES.has(name.split(' ')[0]!) ? name.slice(name.indexOf(' ') + 1) : name

/** What follows in "Haus am Wald" is another place, and in "Mann mit Hund" somebody else; "Otto von Berg" is one name. */
const BESIDE =
  / (?:am|an|auf|bei|beim|der|des|hinter|im|in|mit|neben|uber|unter|vor|zum|zur|at|by|near|of|on|the|with|(?<=(?:mutter|vater|tochter|sohn|schwester|bruder|freund|freundin) )von) .*/

const isPartOf = (name: string, whole: string) =>
  name.split(' ').every((word) => whole.split(' ').includes(word))

/**
 * Whom a name means among those who are known: who is called so, or was before; the only one whose name begins so or has
 * these words; the only person who has just got a surname; else who has its id, unless that is somebody else's first name.
 */
export function meantBy<Known extends Named>(
  { id = '', name }: Pick<Named, 'name'> & Partial<Named>,
  known: readonly Known[],
  /** Where "Anna Berger" plays `beside`, "Anna" is another one. */
  { isPerson, beside }: { isPerson: boolean; beside?: readonly Pick<Named, 'name'>[] },
): Known | undefined {
  const [said, short] = [heard(name), heard(id)]
  const others = (beside ?? []).map((other) => heard(other.name)).filter((other) => other !== said)
  // Within one film "Frau" is its "Frau Kern"; in the next one she is anybody.
  const isAnybody = beside && HONORIFICS.has(said)
  const free = known.filter((one) => !others.includes(heard(one.name)))
  const only = (isMeant: (called: string) => boolean) => {
    const alike = free.filter((one) => isMeant(heard(one.name)))
    return alike.length === 1 && !isAnybody ? alike[0] : undefined
  }
  const first = said.split(' ')[0]!
  /** "Ida" and "Oma Ida" for "Ida Winter". */
  const isBare = (called: string) =>
    isPerson &&
    /^\p{L}+ \p{L}+$/u.test(said) &&
    withoutTitle(called) === first &&
    !others.some((other) => other.startsWith(`${first} `))
  return (
    free.find((one) => heard(one.name) === said) ??
    free.find((one) => [one.id, ...(one.formerNames ?? [])].some((former) => heard(former) === said)) ??
    only((called) => called === withoutTitle(said)) ??
    only((called) => called.startsWith(`${said} `)) ??
    only((called) => isPartOf(said, called) && isPartOf(first, called.replace(BESIDE, ''))) ??
    only(isBare) ??
    free.find((one) => {
      const own = [one.name, ...(one.formerNames ?? [])].map(heard).join(' ')
      const isCalledOtherwise = isPerson && isPartOf(short, own) && !isPartOf(short, said)
      return [heard(one.id), heard(one.name)].includes(short) && (isCalledOtherwise || isPartOf(said, own))
    })
  )
}
