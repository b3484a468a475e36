/** All tools of the assistants, loaded with the first question. One that isn't imported here isn't there. */
export {}
