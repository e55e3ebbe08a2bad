export function findProgram(...names: string[]): string | null
export function isSnap(program: string): boolean
export function findBrowser(): string | null
export function findHeadlessBrowser(): string | null
