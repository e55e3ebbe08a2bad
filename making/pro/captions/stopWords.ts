/** Words that carry no meaning of their own; none of them is ever set apart. */
export const CAPTION_STOP_WORDS: ReadonlySet<string> = new Set(
  `a about actually almost also always am an and apparently are as at basically be been but by can certainly
  completely could definitely did do does don't even ever exactly for from get gets getting go goes going had has have
  he her here him his how i i'm if in inevitably is it it's its just knew know knows let let's lets like literally look
  looking looks make makes making maybe me mean means meant my nearly never no not of oh on or our perhaps possibly
  probably really said say says see seeing seen sees she simply so still talk talking talks tell telling tells than that
  that's the their them then there there's these they this those to totally try trying us very want wanted wants was we
  were what when who whom whose why will with would yeah yes you you're your`.split(/\s+/),
)
