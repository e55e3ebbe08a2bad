export const messageOf = (error: unknown): string => (error instanceof Error ? error.message : String(error))

export const codeOf = (error: unknown): string | undefined => (error as NodeJS.ErrnoException | null)?.code

/** The answer of an operation that did not work out. */
export const failed = (error: unknown): { success: false; error: string } => ({
  success: false,
  error: messageOf(error),
})
