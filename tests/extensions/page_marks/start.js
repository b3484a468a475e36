globalThis.begunAt = document.documentElement?.dataset.seen === undefined ? 'before the page' : 'late'
