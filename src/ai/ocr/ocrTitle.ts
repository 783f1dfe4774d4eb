import { UNKNOWN_AUTHOR } from '../../db/books/bookFiles'
import { type Book, findBookByTitleAuthor } from '../../db/database'

/** The text book that has the title already; it may lie in the trash. */
export function findNamesake(title: string): Promise<Book | null> {
  return findBookByTitleAuthor(title, UNKNOWN_AUTHOR, 'txt')
}

/** What a PDF is saved under when its title is taken. */
export function alternativeTitle(title: string): string {
  return `${title}（PDF）`
}

export async function findFreeTitle(title: string): Promise<string> {
  return (await findNamesake(title)) ? findFreeTitle(alternativeTitle(title)) : title
}
