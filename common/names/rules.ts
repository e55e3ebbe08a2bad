import { oneLine } from '@/common/basics'

/** A deleted project whose folder could not be removed carries this and the time in its name. */
export const DELETED_SUFFIX = '.__pending_delete_'
export const DELETED_NAME = /\.__pending_delete_\d+$/

const RULES: { broken(name: string): boolean; error: string }[] = [
  { broken: (name) => !name, error: 'Projektname darf nicht leer sein' },
  { broken: (name) => /[<>:"/\\|?*]/.test(name), error: 'Ungültige Zeichen im Projektnamen (<>:"/\\|?*)' },
  { broken: (name) => /^\.+$/.test(name), error: 'Projektname darf nicht nur aus Punkten bestehen' },
  {
    broken: (name) => name !== name.trim(),
    error: 'Projektname darf keine führenden/folgenden Leerzeichen haben',
  },
  { broken: (name) => name.length > 255, error: 'Projektname zu lang (max. 255 Zeichen)' },
  // The list of projects passes over both, so such a project would never be seen again.
  { broken: (name) => name.startsWith('.'), error: 'Projektname darf nicht mit einem Punkt beginnen' },
  { broken: (name) => name.includes('__pending_delete_'), error: 'Dieser Projektname ist reserviert' },
]

export function validateProjectName(name: string | null | undefined) {
  const broken = RULES.find((rule) => rule.broken(name ?? ''))
  return broken ? { valid: false, error: broken.error } : { valid: true }
}

/** A wished name as every disk takes it: for projects, their folders and their copies alike. */
export const asFolderName = (wished: string): string =>
  oneLine(wished.replace(/[<>:"/\\|?*]+/g, '-')).replace(/^[. ]+/, '')
