/** The reader page takes the same snapshots, so that stored ones of both origins are alike. */
export * from '../../../engine/src/shared/text/contextSnapshot'
