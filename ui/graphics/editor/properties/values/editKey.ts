let count = 0

/** A key of its own for each edit: everything that is run with it makes one step. */
export const editKey = (kind: string): string => `${kind}#${++count}`
