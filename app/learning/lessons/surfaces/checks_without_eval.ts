import { z } from 'zod'

// Otherwise it tries out whether it may run text as code, which the window's policy forbids and reports.
z.config({ jitless: true })
