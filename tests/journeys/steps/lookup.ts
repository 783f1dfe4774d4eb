import { expect, type Page } from '@playwright/test'
import { TEST_ACCOUNTS } from '../../../server/testAccounts'
import { buildEpub } from '../../fixtures/epub'
import { importBook } from './bookshelf'
import { bookIsShown } from './reading'

export const lookupPanel = (page: Page) => page.getByRole('region', { name: '查词', exact: true })

/** Imports a book of these paragraphs and opens it; each word stands in an element of its own. */
export async function openParagraphs(page: Page, paragraphs: string[]): Promise<void> {
  const body = paragraphs
    .map((text) => `<p>${text.replace(/[\w’]+/g, '<span>$&</span>')}</p>`)
    .join('')
  const bytes = buildEpub({ title: 'Words', chapters: [{ title: 'One', body }] })
  await page.goto('/#/bookshelf')
  await importBook(page, { name: 'words.epub', bytes }, 'Words')
  await page.goto('/#/epub/1')
}

/** Taps a word of the book, which may still be opening. */
export async function lookUp(page: Page, word: string): Promise<void> {
  await bookIsShown(page)
  const close = lookupPanel(page).getByRole('button', { name: '取消选词' })
  if (await close.isVisible()) await close.click()
  await expect(lookupPanel(page)).toBeHidden()
  const chapter = page.frameLocator('.reader-root iframe').first().frameLocator('iframe').first()
  await chapter.getByText(word, { exact: true }).first().click()
  await expect(lookupPanel(page)).toBeVisible()
}

/** Fills in the open sign-in form. */
export async function signIn(page: Page, account = 0): Promise<void> {
  const { email, password } = TEST_ACCOUNTS[account]!
  await page.getByLabel('邮箱', { exact: true }).fill(email)
  await page.getByLabel('密码', { exact: true }).fill(password)
  const answer = page.waitForResponse('**/auth/email/login')
  await page.keyboard.press('Enter')
  await answer
  await expect(page.getByLabel('密码', { exact: true })).toBeHidden()
}
