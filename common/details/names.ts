/** Somebody, something or a place; the id is a short word that a model gave, and others may have it too. */
export interface Named {
  id: string
  name: string
  /** Before somebody has renamed them. */
  formerNames?: readonly string[]
}

const ARTICLE = /^(?:the|an?|der|die|das|eine?) (?=.)/

/** As one hears it: "Aenne Mueller" is "Änne Müller", and "die Backstube" is "Backstube". */
const heard = (name: string): string =>
  name
    .toLowerCase()
    .replaceAll('ß', 'ss')
    .normalize('NFD')
    .replace(/\p{M}/gu, '')
    .replace(/([aou])e/g, '$1')
    .replace(/[^\p{L}\p{N}()]+/gu, ' ')
    .trim()
    .replace(ARTICLE, '')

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
  { isPerson, beside = [] }: { isPerson: boolean; beside?: readonly Pick<Named, 'name'>[] },
): Known | undefined {
  const [said, short] = [heard(name), heard(id)]
  const others = beside.map((other) => heard(other.name)).filter((other) => other !== said)
  const free = known.filter((one) => !others.includes(heard(one.name)))
  const only = (isMeant: (called: string) => boolean) => {
    const alike = free.filter((one) => isMeant(heard(one.name)))
    return alike.length === 1 ? alike[0] : undefined
  }
  /** "Ida" and "Oma Ida" for "Ida Winter". */
  const isBare = (called: string) => {
    const [first, surname = '', ...more] = said.split(' ')
    const isCalled = isPerson && [called, called.replace(/^\S+ /, '')].includes(first!)
    return (
      isCalled &&
      /^\p{L}+$/u.test(surname) &&
      !more[0] &&
      !others.some((other) => other.startsWith(`${first} `))
    )
  }
  return (
    free.find((one) => heard(one.name) === said) ??
    free.find((one) => [one.id, ...(one.formerNames ?? [])].some((former) => heard(former) === said)) ??
    only((called) => called.startsWith(`${said} `)) ??
    only((called) => isPartOf(said, called)) ??
    only(isBare) ??
    free.find((one) => {
      const own = [one.name, ...(one.formerNames ?? [])].map(heard).join(' ')
      const isCalledOtherwise = isPerson && isPartOf(short, own) && !isPartOf(short, said)
      return [heard(one.id), heard(one.name)].includes(short) && (isCalledOtherwise || isPartOf(said, own))
    })
  )
}
