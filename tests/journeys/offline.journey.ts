/*
 * Imports a book of each of three formats while online, cuts the network, then opens them one
 * after another from the shelf.
 */
import { expect, test } from '@playwright/test'
import { buildEpub } from '../fixtures/epub'
import { buildMobi } from '../fixtures/mobi'
import { importBook, shelfTile } from './steps/bookshelf'
import { bookIsShown, leaveBook, visibleText } from './steps/reading'

/**
 * The keys are the titles expected on the shelf. The text file has no title inside, so its file
 * name must give it, while a.epub and c.mobi must be shelved by the title within.
 */
const BOOKS = {
  Emma: {
    name: 'a.epub',
    bytes: buildEpub({ title: 'Emma', chapters: [{ body: '<p>Text of Emma</p>' }] }),
  },
  Persuasion: { name: 'Persuasion.txt', bytes: 'Text of Persuasion' },
  Sanditon: {
    name: 'c.mobi',
    bytes: buildMobi({ title: 'Sanditon', chapters: ['<p>Text of Sanditon</p>'] }),
  },
}

test('an open tab opens every book on the shelf without a network', async ({ page, context }) => {
  // What the app loads ahead last.
  const ahead = page.waitForResponse('**/assets/backupExport-*.js', { timeout: 0 })
  // The wait above is set up before this navigation, or a quick response could be missed.
  await page.goto('/#/bookshelf')
  for (const [title, file] of Object.entries(BOOKS)) await importBook(page, file, title)
  await ahead
  await context.setOffline(true)
  for (const title of Object.keys(BOOKS)) {
    await shelfTile(page, title).getByRole('button', { name: title }).click()
    await bookIsShown(page)
    expect(await visibleText(page)).toContain(`Text of ${title}`)
    // In Firefox 'self' would not allow this page the site's scripts, and no book would open.
    const policy = page.frameLocator('.reader-engine iframe').locator('meta[http-equiv]')
    await expect(policy).toHaveAttribute('content', /script-src http/)
    await leaveBook(page)
  }
})
