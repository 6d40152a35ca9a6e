#include "modeling/app_links.h"

AppLinks appLinks;
