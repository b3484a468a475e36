globalThis.isMet = true
