interface FreeNameOptions {
  /** First and last number tried behind a taken name. */
  from?: number
  to?: number
  /** Kept behind the number: "Clip (2).mp4". */
  extension?: string
  /** Stands in the parentheses when every number is taken; the time when left out. */
  lastResort?: string
}

function* candidates(base: string, { from = 2, to = 99, extension = '' }: FreeNameOptions) {
  yield base + extension
  for (let n = from; n <= to; n++) yield `${base} (${n})${extension}`
}

const resort = (base: string, { extension = '', lastResort = String(Date.now()) }: FreeNameOptions) =>
  `${base} (${lastResort})${extension}`

/** The name itself, or the first free one of "Name (2)", "Name (3)" … */
export function firstFreeName(
  base: string,
  isTaken: (name: string) => boolean,
  options: FreeNameOptions = {},
): string {
  for (const name of candidates(base, options)) if (!isTaken(name)) return name
  return resort(base, options)
}

/** In lists, and for expressions, several of one name could not be told apart. */
export const freeNameAmong = (others: readonly { name?: string }[], wanted: string) =>
  firstFreeName(wanted, (name) => others.some((other) => other.name === name))

/** The same for names that the disk has to be asked about. */
export async function findFreeName(
  base: string,
  isTaken: (name: string) => Promise<boolean>,
  options: FreeNameOptions = {},
): Promise<string> {
  for (const name of candidates(base, options)) if (!(await isTaken(name))) return name
  return resort(base, options)
}

/** The first "Text 1", "Text 2" … that none of the others has. */
export function nextNumbered(label: string, others: readonly { name?: string }[], first = 1): string {
  const names = new Set(others.map(({ name }) => name))
  let number = first
  while (names.has(`${label} ${number}`)) number++
  return `${label} ${number}`
}
