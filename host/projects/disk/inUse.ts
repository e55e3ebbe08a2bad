import { failed } from '@/host/ground'

type IsUsed = (folder: string) => boolean

const askers: IsUsed[] = []

/** Files of a project can be needed though no editor has it open: then its folder keeps its place. */
export const keepWhile = (isUsed: IsUsed): void => void askers.push(isUsed)

export const refusalOfUse = (folder: string) =>
  askers.some((isUsed) => isUsed(folder))
    ? {
        ...failed('Hieraus wird gerade ein Film exportiert. Warte, bis er fertig ist.'),
        inUse: true as const,
      }
    : null
