/** Before a name. */
export const HONORIFICS: readonly string[] = (
  'Lord Lady King Queen Prince Princess Sir Dame Mr Mrs Ms Miss Dr Doctor President General ' +
  'Captain Duke Duchess Count Countess Baron Emperor Empress Herr Frau Señor Madame Monsieur'
).split(' ')

/** Written with a capital in speech, and never somebody's name. */
export const NAME_STOP_WORDS = new Set(
  (
    'lord lady your grace house king queen prince princess sir mr mrs ms president my liege majesty ' +
    'highness the and but then only our this that gentlemen america american god no yes we you he ' +
    'she it they i so forget ignore two one'
  ).split(' '),
)

/**
 * Words that `isNameLike` refuses although they are written with a capital, as in "Thank you,
 * Brother." Entries must be in lower case and parted by single spaces, because the text is split
 * at each space and looked up in lower case. A plural with "s" is refused through its singular:
 * "mothers" falls because "mother" is here. Any word added here can no longer be found as a name
 * by that test, so words that are also common first names cost something.
 */
export const COMMON_WORDS = new Set(
  (
    'about after again also always another any because before being both could down each enough even ' +
    'ever every first from good great have here how into just last like little look made make many ' +
    'more most much must never new next now off once only other over please right same should since ' +
    'slander some still such than thank thanks their them there these they those through today ' +
    'together too under until very want was well were what when where which while who why will with ' +
    'without would yes yet your yours big small dot dots gpu chip chips unit units compute house ' +
    'houses lies lie mistake winter winters enemies water progress gentleman gentlemen lords ladies ' +
    'sire friend friends brother sister father mother son daughter people man woman hello hey okay ' +
    'sorry stop wait listen come go tomorrow yesterday tonight nobody everyone someone nothing ' +
    'everything something anyone forget ignore imagine'
  ).split(' '),
)
