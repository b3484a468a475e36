/** All tools of the assistants, loaded with the first question. One that isn't imported here isn't there. */
import './page/page_observe.ts'
import './web/web_search.ts'
import './web/web_crawl.ts'
